import { hosts } from '../names';
import { homePage } from '../pages/home';
import type { Route } from './route';

/** The school's main site: what the client shows before class. */
export const home: readonly Route[] = [
  { host: hosts.www, method: 'GET', path: /^\/(home)?$/, answer: () => ({ body: homePage }) },
];
