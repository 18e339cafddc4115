import { hosts } from '../names';
import type { Route } from './route';

/** Which host serves which paths, before class and in a class. */
export const cloudRules: readonly Route[] = [
  {
    method: 'GET',
    path: '/tevconf/cloud/frontreqctrl',
    answer: () => ({
      body: {
        errNo: 0,
        data: { cfg: [{ domain: hosts.course, patterns: ['/liveui/', '/liveme/', '/frontcourse/'], name: 'course' }] },
      },
    }),
  },
  {
    method: 'GET',
    path: '/tevconf/cloud/reqctrl',
    answer: () => ({
      body: {
        errNo: 0,
        data: {
          cfg: [
            { domain: hosts.course, patterns: ['/liveui/', '/classroom/'], name: 'class' },
            { domain: hosts.api, patterns: ['/streammediamsgstore', '/streammedias3'], name: 'stream' },
          ],
        },
      },
    }),
  },
];
