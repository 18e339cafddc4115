import { publicHosts } from '../names';
import type { Route } from './route';

const page = (title: string) => ({ body: `<!doctype html><meta charset="utf-8"><title>${title}</title>` });

/** Stand-ins of other people's services: portals whose answers tell the time, and look-ups of the machine's address. */
export const publicSites: readonly Route[] = [
  { host: publicHosts.searchPortal, method: 'GET', path: '/', answer: () => page('Search') },
  { host: publicHosts.directoryPortal, method: 'GET', path: '/', answer: () => page('Directory') },
  {
    host: publicHosts.ipLookup,
    method: 'GET',
    path: '/',
    answer: () => ({
      headers: { 'content-type': 'text/plain; charset=utf-8' },
      // The client reads the first line behind its colon.
      body: '当前 IP:203.0.113.7\r\n归属地:中国 北京 教育网\r\n',
    }),
  },
  {
    host: publicHosts.ipLocation,
    method: 'GET',
    path: '/json/',
    answer: () => ({ body: { ip: '203.0.113.7', region: 'Beijing', org: 'Demo Network' } }),
  },
  // The school's bare name tells the time as well, and its other sites whether the network is there.
  { method: 'GET', path: '/', answer: () => page('School') },
];
