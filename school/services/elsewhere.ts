import { hosts } from '../names';
import type { Route } from './route';

/** A site that has nothing to do with the school. */
export const elsewhere: readonly Route[] = [
  {
    host: hosts.elsewhere,
    method: 'GET',
    path: '/',
    answer: () => ({ body: '<!doctype html><meta charset="utf-8"><title>Elsewhere</title><p>Another site.</p>' }),
  },
];
