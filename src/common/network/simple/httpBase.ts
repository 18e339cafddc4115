import { KRV, runtimeConfig } from '@/config';
import { TEST_DOMAIN } from '../hosts';
import { type ApiName, apiInfo, type Endpoint } from './apiInfo';
import requestFactory, { type Params, type Settings } from './requestFactory';

/** Where a path of the school's main site lies: on the app host in the test environment. */
function siteAddress(path: string): string {
  const { appHost } = runtimeConfig;
  return (appHost.indexOf(TEST_DOMAIN) > 0 ? appHost : KRV) + path;
}

/** Asks services by their names. */
export class HttpBase {
  getHttpData<Data = unknown>(api: ApiName | Endpoint, params?: Params, settings?: Settings): Promise<Data> {
    const { method, url } = typeof api === 'string' ? apiInfo[api] : api;
    return requestFactory[method]<Data>(/^https?:\/\//.test(url) ? url : siteAddress(url), params, settings);
  }
}

export const httpBase = new HttpBase();
