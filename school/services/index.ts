import { elsewhere } from './elsewhere';
import { home } from './home';
import type { Route } from './route';

/** Every service's table; the first route that fits answers. */
export const services: readonly Route[] = [...home, ...elsewhere];
