import type { PageMessenger } from '../../sharedIPC/messenger';
import { hackH5PluginActionIfNotExist } from './compatible/h5PluginAction';
import { __liveStatlogCompatible } from './compatible/liveStatlog';
import { serveFrames } from './compatible/standInParent';
import type { ViewApi } from './compatible/types';
import { type openPage, setUp } from './members';

type Page = ReturnType<typeof openPage>;

/** Gives older pages the functions for requests to the school under the names that they use. */
export function addHttpRequest({ objects }: Page): void {
  const { httpRequst } = objects.invoke;
  Object.assign(window, { httpRequst, httpRequest: httpRequst });
}

/** Adds what pages need that were written for other clients. */
export function addCompatibility(client: PageMessenger, { api }: Page): void {
  const view = api as ViewApi;
  setUp('==== 兼容性liveStatlog 实现 ==== liveStatlog 兼容失败', () => __liveStatlogCompatible(view));
  hackH5PluginActionIfNotExist(view);
  serveFrames(client);
}
