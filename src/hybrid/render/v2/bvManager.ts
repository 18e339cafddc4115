import { write } from '../pageConsole';
import { ids } from './ids';
import type { Requests } from './requests';

/** The views of the window, for its pages. Each method answers the client's reply. */
export const createBvManager = ({ ask, plain, signed }: Requests) => ({
  createBrowserView: (options: object) => ask('EV2CreateBrowserView', { ...ids(), zIndex: 4999, ...options }),
  destroyBrowserView: signed('EV2DestroyBrowserView'),
  updateBrowserView: signed('EV2UpdateBrowserView'),
  setTopBrowserView: (options: unknown) => ask('EV2SetTopBrowserView', { ...ids(), options }),
  setBottomBrowserView: (options: unknown) => ask('EV2SetBottomBrowserView', { ...ids(), options }),
  destroyAllBrowserView: () => ask('EV2DestroyAllBrowserView', ids()),
  getBrowserViews: () => ask('EV2GetBrowserViewIdNameMap'),
  callbackNative: (name: string, data: unknown) =>
    ask('EV2CallbackNative', { ...ids(), name, data }).catch((error: unknown) => write('IPCEV2CallbackNative:', error)),
  setBrowserViewStatus: signed('EV2SetBrowserViewStatus'),
  getTopBrowserView: () => ask('EV2GetTopBrowserView'),
  getBottomBrowserView: () => ask('EV2GetBottomBrowserView'),
  judgeTopBrowserView: (...views: unknown[]) => ask('EV2JudgeTopBrowserView', views.reverse()),
  getBrowserViewIdNameMap: () => ask('EV2GetBrowserViewIdNameMap'),
  insertCssToBrowserView: plain('EV2InsertCssToBrowserView'),
  removeBrowserViewInsertedCss: plain('EV2RemoveBrowserViewInsertedCss'),
  executeJavaScript: plain('EV2ExecuteJavaScript'),
  getBrowserViewInfo: plain('EV2GetBrowserViewInfo'),
  /** True or false; a refusal is no view either. */
  hasBrowserView: async (view: object) => (await ask('EV2HasBrowserView', view)) === true,
  setMiniSizeBrowserView: signed('EV2SetMiniSizeBrowserView'),
  setDefaultSizeBrowserView: signed('EV2SetDefaultSizeBrowserView'),
});
