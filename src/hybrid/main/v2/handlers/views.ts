/*
 * Creates, changes, stacks, queries and scripts the views of the open room's window for its pages.
 * Most functions run inside inRoom, which spreads what they return over a standard success:
 * nothing or an empty object leaves errNo at 0, while an errNo of their own replaces it. The last
 * two handlers stand outside, so for them a missing room rejects the page's call.
 */
import { IpcLog } from '@/logger';
import { inRoom, openRoom, success } from '../reply';
import type { HandlersV2 } from '../types';

/** Turns whether the view was found into the fields of an answer. */
const found = (isDone: boolean, errMsg: string) => (isDone ? {} : { errNo: 1 as const, errMsg });

/** Calls the page's own function. Its errors go to the page's console, where the page's developer finds them. */
const callbackScript = (data: unknown): string => `(() => {
  const data = ${JSON.stringify(data)};
  console.log('EV2CallbackNative', data);
  try {
    CALLBACK_NATIVE(data);
  } catch (error) {
    console.error('EV2CallbackNative', error);
  }
})()`;

/** The views of the room window. */
export const BrowserViewFunc = {
  ...inRoom({
    EV2CreateBrowserView(room, options) {
      const view = room.addBrowserView(options);
      if (!view) throw new Error('the room has no window');
      // A refused creation comes back as an object with errMsg. Its details go into data, while
      // the errMsg of the answer itself is only 'fail'.
      if ('errMsg' in view) return { errNo: 1, errMsg: 'fail', data: { ...view } };
      return { data: { bvId: view.id, ...view } };
    },
    // The result is discarded, so the page gets a plain success even if the room reports something
    // else.
    EV2DestroyBrowserView: (room, view) => void room.destroyBrowserView(view),
    EV2DestroyAllBrowserView: (room) => room.destroyAllBrowserView(),
    /** A missing view counts as a success, with a message of its own. */
    EV2UpdateBrowserView(room, options) {
      const view = room.updateBrowserView(options);
      if (!view) return { errMsg: '未找到更新的bv', data: {} };
      // Unlike a refused creation, a refused update has its fields spread into the answer itself,
      // so the page sees the room's own errMsg beside errNo 1.
      return 'errMsg' in view ? { errNo: 1, ...view } : { data: { bvId: view.id, name: view.name } };
    },

    // The view is described in a nested options field here, whereas the two size requests below
    // pass their whole argument. A false result gives errNo 1.
    EV2SetTopBrowserView: (room, { options }) => found(room.setTopBrowserView(options), 'false'),
    EV2SetBottomBrowserView: (room, { options }) => void room.setBottomBrowserView(options),
    EV2SetBrowserViewStatus: (room, options) => room.setBrowserViewStatus(options),
    EV2SetMiniSizeBrowserView: (room, view) => found(room.setMiniSizeBrowserView(view), 'fail'),
    EV2SetDefaultSizeBrowserView: (room, options) => found(room.setDefaultSizeBrowserView(options), 'fail'),

    // These queries put whatever the room resolves with under data. A rejection becomes a failure
    // answer in the wrapper.
    EV2GetTopBrowserView: async (room) => ({ data: await room.getTopBrowserView() }),
    EV2GetBottomBrowserView: async (room) => ({ data: await room.getBottomBrowserView() }),
    EV2GetBrowserViews: async (room) => ({ data: await room.getBrowserViews() }),
    EV2GetBrowserViewInfo: async (room, view) => ({ data: await room.getBrowserViewInfo(view) }),
    EV2GetBrowserViewIdNameMap: async (room) => ({ data: await room.getBrowserViewIdNameMap() }),
    EV2JudgeTopBrowserView: async (room, views) => ({ topName: await room.judgeTopBrowserViewIndex(views) }),

    async EV2InsertCssToBrowserView(room, options) {
      const insertedKey = await room.insertCssToBrowserView(options);
      // Without a key nothing counts as inserted. The code 2 differs from the 1 that the wrapper
      // gives for thrown errors.
      return insertedKey ? { insertedKey } : { errNo: 2, errMsg: 'fail' };
    },
    async EV2RemoveBrowserViewInsertedCss(room, options) {
      return (await room.removeBrowserViewInsertedCss(options)) ? {} : { errNo: 2, errMsg: 'fail' };
    },
    EV2ExecuteJavaScript: (room, options) => room.executeJavaScriptToBrowserView(options),
  }),

  // The page gets the bare result, without funcName or errNo.
  EV2HasBrowserView: (_event, room, view) => openRoom(room).hasBrowserView(view),

  async EV2CallbackNative(_event, room, argument) {
    const view = openRoom(room).browserViewManager?.getBrowserViewByName(argument.name);
    if (!view) {
      IpcLog.info('EV2CallbackNative:为找到对应BV');
      // A missing view is no error here: the call resolves with undefined.
      return undefined;
    }
    IpcLog.info('EV2CallbackNative', view.name, argument);
    // Built before the script runs, so that both outcomes carry the same funcName and arg.
    const reply = success('EV2CallbackNative', argument);
    try {
      // The script catches what CALLBACK_NATIVE throws, even when that function is not defined, so
      // the page still gets a success. The catch below is reached when the data cannot be turned
      // into JSON or the script itself cannot be run.
      IpcLog.info('EV2CallbackNativeRes', await view.executeJavascript(callbackScript(argument.data)));
      return reply;
    } catch (error) {
      IpcLog.info('EV2CallbackNativeRes', error);
      return { ...reply, errNo: 1, errMsg: error };
    }
  },
} satisfies Partial<HandlersV2>;
