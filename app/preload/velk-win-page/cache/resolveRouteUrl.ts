import { conf } from '../shell/conf';

/** Returns the web address of a page that is addressed by its name in the client. All other addresses stay as they are. */
export function resolveRouteUrl(url: string): string {
  const map = conf.KCefClient.routingMap;
  if (!url.startsWith('krv') || !map?.routes) return url;
  const [page] = url.split('?', 1);
  if (Object.hasOwn(map.routes, page)) {
    const { host = map.host, prefix_path = map.prefix_path, value } = map.routes[page];
    return host + prefix_path + value + url.slice(page.length);
  }
  const path = url
    .replace('krv:/', '')
    .replace(/pages?\//, '')
    .replace('?', '.html?');
  return `${map.host}${map.prefix_path}${path}${path.includes('?') ? '' : '.html'}`;
}
