import { KRV } from '@/apis';
import { runtimeConfig } from '@/config/runtimeConfig';
import { TEST_DOMAIN, type ApiName, apiInfo, type Endpoint } from './apiInfo';
import { type Params, requestFactory, type Settings } from './requestFactory';

/** Returns the address of a path on the school's main site. In the test environment, the app host serves it. */
function siteAddress(path: string): string {
  const { appHost } = runtimeConfig;
  return (appHost.indexOf(TEST_DOMAIN) > 0 ? appHost : KRV) + path;
}

/** Asks the school's services by their names in `apiInfo`. */
export class HttpBase {
  getHttpData<Data = unknown>(api: ApiName | Endpoint, params?: Params, settings?: Settings): Promise<Data> {
    const { method, url } = typeof api === 'string' ? apiInfo[api] : api;
    return requestFactory[method]<Data>(/^https?:\/\//.test(url) ? url : siteAddress(url), params, settings);
  }
}

export const httpBase = new HttpBase();

// It has no operations. @offered: the next two.
export class HttpRequest {}
export const httpRequest = new HttpRequest();
