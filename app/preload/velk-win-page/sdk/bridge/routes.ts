// Opens another page, by its address or by a page key: "krv://MODULE/page/PAGE?QUERY".
import type { Operation } from './actions';
import { settings } from './settings';
import type { Surroundings } from './surroundings';
import type { Callback, Params, Route } from './types';
import { hasOperation } from './versions';

export type Openers = Record<'openWindow' | 'openUrl', Operation>;

export const pageKeyOf = ({ module, page, params = '' }: Route): string => `krv://${module}/page/${page}${params}`;

export const pathOf = ({ module, page, params = '' }: Route, prefix?: string): string =>
  `${prefix || '/static/hy/'}${module}/${page}.html${params}`;

export const without = (record: Params, ...names: string[]): Params =>
  Object.fromEntries(Object.entries(record).filter(([name]) => !names.includes(name)));

function navigate(route: Route): void {
  location.href = route.url ?? `${route.origin || settings.webOrigin}${pathOf(route, route.pathPrefix)}`;
}

function withKeySplit(route: Route): Route {
  const [, module, rest] = /krv:\/\/(.+)\/page\/(.+)/.exec(route.url ?? '') ?? [];
  if (!module) return route;
  const [page] = rest.split('?');
  return { ...without(route, 'url'), module, page, params: rest.slice(page.length) };
}

export const createPageTo =
  (here: Surroundings, { openWindow, openUrl }: Openers) =>
  (given: Route, callback?: Callback, fallback: (route: Route) => void = navigate): Promise<Params> | undefined => {
    const route = withKeySplit(given);
    if (!here.isInApp) return void fallback(route);
    const isAddress = typeof route.url === 'string';
    const rest = isAddress ? without(route, 'url') : without(route, 'module', 'page', 'params');
    if (!isAddress && hasOperation(here, 'pageTo')) {
      const sent = { ...rest, pageKey: pageKeyOf(route) };
      here.debug('invokeCoreOpenUrl', sent);
      return openUrl(sent, callback);
    }
    const sent = { ...rest, pageUrl: route.url ?? `${route.origin ?? ''}${pathOf(route, route.pathPrefix)}` };
    here.debug('invokeCoreOpenWindow', sent);
    return openWindow(sent, callback);
  };

/** Returns the address that the host answers from its cache, if the page's query says that the host has one. */
export function transformCacheUrl(url: string): string {
  if (!location.search.slice(1).split('&').includes('krvhost=1')) return url;
  if (typeof url !== 'string') throw new Error('url must be string');
  return `krvhost://${url.split('//').at(-1)}`;
}
