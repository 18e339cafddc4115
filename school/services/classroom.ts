import { hosts } from '../names';
import { roomPage, viewPage } from '../pages/room';
import type { Route } from './route';

/** Class rooms, on the teaching site. */
export const classroom: readonly Route[] = [
  { host: hosts.course, method: 'GET', path: '/classroom/room', answer: ({ query }) => ({ body: roomPage(query) }) },
  { host: hosts.course, method: 'GET', path: '/classroom/view', answer: ({ query }) => ({ body: viewPage(query) }) },
];
