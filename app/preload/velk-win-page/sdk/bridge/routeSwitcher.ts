import { type Openers, pageKeyOf, pathOf, without } from './routes';
import { settings } from './settings';
import { print, type Surroundings } from './surroundings';
import type { Callback, HttpClient, Params, Route } from './types';
import { FIRST_VERSION } from './versions';

const POLL_EVERY_MS = 60_000;
/** How long the address of the route table stays the same, so that caches can answer. */
const SAME_ADDRESS_MS = 100_000;

/** Opens pages in the older build, and keeps its route table. */
export class RouteSwitcher {
  isCommonActionReturned = false;
  isRouteConfigReturned = false;
  routeMap: unknown = null;
  readonly initTimestamp = Date.now();
  readonly isParsingUrlByOwn: boolean;
  readonly sdk;

  constructor(
    here: Surroundings,
    { openWindow, openUrl }: Openers,
    private readonly http: HttpClient,
  ) {
    this.sdk = { core_openWindow: openWindow, core_openUrl: openUrl };
    this.isParsingUrlByOwn = here.version < FIRST_VERSION;
    print(this.initTimestamp, 'switchConfig', here.jsBridgeInfo);
  }

  pageTo = (route: Route, callback?: Callback): Promise<Params> => {
    if (this.isParsingUrlByOwn) {
      const rest = without(route, 'module', 'page', 'params', 'prefix');
      return this.sdk.core_openWindow({ pageUrl: pathOf(route, route.prefix), ...rest }, callback);
    }
    route.pageKey = pageKeyOf(route);
    for (const name of ['module', 'page', 'params']) delete route[name];
    return this.sdk.core_openUrl(route, callback);
  };

  pollingRoutesConfig(address?: string): void {
    if (!address) return print('the address of the route table is empty');
    void this.storeRoutesMap(address);
    setInterval(() => void this.storeRoutesMap(address), POLL_EVERY_MS);
  }

  async storeRoutesMap(url: string): Promise<void> {
    const { status, data } = await this.http({ method: 'get', url });
    if (status >= 400)
      throw new Error(`get galvor route failed with status: ${status}, data: ${JSON.stringify(data)} `);
    this.routeMap = data || {};
    this.isRouteConfigReturned = true;
    print(Date.now() - this.initTimestamp);
  }

  getStoredRoutes = (): unknown => this.routeMap;

  getRouteConfUrl(): string | undefined {
    const { env, name } = this.detectEnv();
    if (env === 'unknow') return undefined;
    const folder =
      env === 'docker' ? `${settings.dockerRouteOrigin}/route/${name}` : `${settings.routeOrigin}/route/${env}`;
    return `${folder}/${settings.routerPlatform}.json?t=${Math.floor(Date.now() / SAME_ADDRESS_MS)}`;
  }

  detectEnv(): { env: 'online' | 'tips' | 'docker' | 'unknow'; name?: string } {
    if (location.host === new URL(settings.webOrigin).host) {
      const isTips = new URLSearchParams(location.search).has('__tips__') || /(^|; )__tips__=/.test(document.cookie);
      return { env: isTips ? 'tips' : 'online' };
    }
    const name = /^(.+)-docker/.exec(location.host)?.[1];
    return name ? { env: 'docker', name } : { env: 'unknow' };
  }
}
