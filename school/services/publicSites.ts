import { hosts, publicHosts } from '../names';
import type { Route } from './route';

const page = (title: string) => ({ body: `<!doctype html><meta charset="utf-8"><title>${title}</title>` });

/**
 * Stands in for services of other providers: portals, from whose answers clients read the time, and look-ups of the
 * client's IP address.
 */
export const publicSites: readonly Route[] = [
  // A site that has nothing to do with the school.
  {
    host: hosts.elsewhere,
    method: 'GET',
    path: '/',
    answer: () => ({ body: '<!doctype html><meta charset="utf-8"><title>Elsewhere</title><p>Another site.</p>' }),
  },
  { host: publicHosts.searchPortal, method: 'GET', path: '/', answer: () => page('Search') },
  { host: publicHosts.directoryPortal, method: 'GET', path: '/', answer: () => page('Directory') },
  {
    host: publicHosts.ipLookup,
    method: 'GET',
    path: '/',
    answer: () => ({
      headers: { 'content-type': 'text/plain; charset=utf-8' },
      // The client reads the first line after its colon.
      body: '当前 IP:203.0.113.7\r\n归属地:中国 北京 教育网\r\n',
    }),
  },
  {
    host: publicHosts.ipLocation,
    method: 'GET',
    path: '/json/',
    answer: () => ({ body: { ip: '203.0.113.7', region: 'Beijing', org: 'Demo Network' } }),
  },
  // Clients also ask the school's bare name for the time, and its other sites whether the network works.
  { method: 'GET', path: '/', answer: () => page('School') },
];
