import type { PageMessenger } from '../../sharedIPC/messenger';
import { later } from './later';
import type { openPage } from './members';

type Page = ReturnType<typeof openPage>;

/** Requests to the school under the names that older pages know. */
export function addHttpRequest({ objects }: Page): void {
  const { httpRequst } = objects.invoke;
  Object.assign(window, { httpRequst, httpRequest: httpRequst });
}

/** Entry points of pages that were written for other hosts; what lies behind them is still to come. */
export function addCompatibility(client: PageMessenger, { api }: Page, globals: readonly string[]): void {
  Object.assign(api.invokeMethod, later(client, 'invokeMethod', ['liveStatlog', 'callH5PluginAction']));
  Object.assign(window, later(client, 'window', globals));
}
