// What framed pages can ask of the home window, by calling this function of their parent. Pages of other origins cannot
// call it; they send messages, which `WebPage` handles.
import { h } from 'vue';
import { relogin } from '../session';
import { homeAppStore } from '../store';
import { mountAtEnd } from '../widgets/mount';
import { $toast } from '../widgets/toast';
import ReportOverlay from './ReportOverlay.vue';
import { isWebAddress } from './WebPage';

type Params = Record<string, unknown>;
type Callback = (result: unknown) => void;

let reports = 0;

function openReport({ url, title }: Params): void {
  if (!isWebAddress(url)) return void $toast({ msg: '报告地址无效！' });
  const props = { url, title: typeof title === 'string' ? title : undefined, zIndex: ++reports };
  const remove = mountAtEnd(() => h(ReportOverlay, { ...props, onClose: () => remove() }));
}

const actions: Record<string, (params: Params, callback?: Callback) => unknown> = {
  getuserinfo: (_, callback) => callback?.({ uid: homeAppStore.getters.uid }),
  liveStatlog: () => undefined,
  reLoginDialog: () => relogin(),
  webCacheFinishPage: ({ finishPage }) => Number(finishPage) === 1 && postMessage({ action: 'closePage' }, '/'),
  openReport,
};

export function h5PluginAction(action: string, params?: Params | Callback | null, callback?: Callback): void {
  if (!Object.hasOwn(actions, action)) console.warn('h5插件方法不存在', action);
  else if (typeof params === 'function') actions[action]({}, params);
  else actions[action](params ?? {}, callback);
}
