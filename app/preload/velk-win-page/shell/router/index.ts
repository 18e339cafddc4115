import { createRouter, createWebHashHistory } from 'vue-router';
import { withBackStack } from './backStack';
import { routes } from './routes';

/** The same that `useRouter` gives. */
export const router = withBackStack(createRouter({ history: createWebHashHistory(), routes }));
