import { createRouter, createWebHashHistory } from 'vue-router';
import { withBackStack } from './backStack';
import { routes } from './routes';

/** The same router that `useRouter` returns. */
export const router = withBackStack(createRouter({ history: createWebHashHistory(), routes }));
