// What pages ask about the window of a class, its views, and the way through the class.
import type { ViewInfo, ViewOptions, ViewQuery, ViewUpdate } from '@/enum/views';
import { anything, shape } from '../../contract';
import type { RoomMove, ScreenshotRequest, StyleRequest } from '../records';
import { type EV2Reply, like, reply, type RequestTable } from '../request';

/** A view without a name could neither be found nor closed. */
const namedView = (value: unknown): value is ViewOptions => like<Partial<ViewOptions>>(value) && Boolean(value.name);

/** The views of the room window: `ZI2Dodeve.bvManager`. */
export const viewRequests = {
  EV2CreateBrowserView: {
    argument: namedView,
    answer: reply<Partial<ViewInfo> & { bvId?: number; errMsg?: unknown }>,
  },
  EV2DestroyBrowserView: { argument: like<ViewQuery> },
  EV2UpdateBrowserView: { argument: like<ViewUpdate>, answer: reply<{ bvId?: number; name?: string }> },
  EV2SetTopBrowserView: { argument: like<{ options: string | ViewQuery }> },
  EV2SetBottomBrowserView: { argument: like<{ options: string | ViewQuery }> },
  EV2DestroyAllBrowserView: {},
  EV2GetTopBrowserView: { answer: reply<ViewInfo | null> },
  EV2GetBottomBrowserView: { answer: reply<ViewInfo | null> },
  EV2GetBrowserViews: { answer: reply<ViewInfo[]>, hidden: true },
  EV2JudgeTopBrowserView: { argument: like<ViewQuery[]>, answer: shape<EV2Reply & { topName?: string }> },
  EV2CallbackNative: { argument: like<{ name: string; data?: unknown }>, answer: shape<EV2Reply | undefined> },
  EV2SetBrowserViewStatus: { argument: like<ViewQuery & { status: string }> },
  /** Names by ids. */
  EV2GetBrowserViewIdNameMap: { answer: reply<Map<number, string>> },
  EV2InsertCssToBrowserView: { argument: like<StyleRequest>, answer: shape<EV2Reply & { insertedKey?: string }> },
  EV2RemoveBrowserViewInsertedCss: { argument: like<ViewQuery & { key: string }> },
  EV2ExecuteJavaScript: { argument: like<ViewQuery & { code: string }> },
  EV2GetBrowserViewInfo: { argument: like<ViewQuery>, answer: reply<ViewInfo | null> },
  /** If the call is refused, the answer is false as well. */
  EV2HasBrowserView: { argument: like<ViewQuery>, answer: shape<boolean> },
  /** Takes the view out of sight and out of the way; its page goes on running. */
  EV2SetMiniSizeBrowserView: { argument: like<ViewQuery> },
  /** Shows the view again, at the place that is given. */
  EV2SetDefaultSizeBrowserView: { argument: like<ViewQuery & Pick<ViewOptions, 'bounding'>> },
} as const satisfies RequestTable;

/** The room window itself. */
export const roomWindowRequests = {
  EV2Max: { answer: reply<{ isFullScreen: boolean }> },
  EV2Mini: {},
  EV2IsMax: { answer: shape<EV2Reply & { isMax: boolean }> },
  EV2GetContentSize: { answer: reply<[width: number, height: number] | undefined> },
  EV2SetBrowserViewResetZoom: {},
  EV2IsSupportEyepro: { answer: reply<{ IsSupport: true; EyeState: true }> },
  EV2EyeproMode: { argument: like<{ isOpen: boolean; color?: string }> },
  EV2ScreenShot: {
    argument: like<ScreenshotRequest>,
    answer: shape<{ filePath: string; bufferData: Uint8Array; isScreenShotSuccess: 0; base64: string }>,
  },
  EV2CreateCourseBV: { argument: anything },
} as const satisfies RequestTable;

/** The way into the class, through it and out of it. */
export const roomFlowRequests = {
  LectureBootstrap: { argument: anything },
  LectureStart: { argument: anything },
  LectureClose: { argument: anything },
  LectureSwitch: { argument: anything, answer: shape<void> },
  LectureRestart: { argument: anything, answer: shape<void> },
  EV2ExitClassRoom: { answer: shape<void> },
  /** A list that contains only the page's options. The list marks an entry of this generation. */
  EV2GoClassRoom: { argument: like<unknown[]>, answer: shape<void> },
  EV2IsGoClassRoom: { argument: anything, answer: shape<void> },
  /** Names of the steps, in their order. */
  EV2RegEnterRoomFlowConfig: { argument: anything, answer: shape<void> },
  /** Addresses of the pages by their steps. */
  EV2RegEnterRoomPageConfig: { argument: anything, answer: shape<void> },
  EV2PageSwitch: { argument: like<RoomMove>, answer: shape<void> },
  PCStageSwitch: { argument: like<{ stage: string; options?: object }>, answer: shape<void> },
  EV2RegisterContainerConfig: { argument: anything, answer: shape<void> },
  hookFinished: { argument: anything, answer: shape<void> },
  recoverFinished: { answer: shape<void> },
  /** {type, data}; `type` is "start" or "stop". */
  EV2RealTimeClient: { argument: anything, answer: shape<true> },
  TriggerPCEvent: {
    argument: like<{ eventName: string; data?: unknown }>,
    echo: false,
    answer: reply<''>,
    failed: '',
  },
} as const satisfies RequestTable;

/**
 * Toasts and dialogs: `ZI2Dodeve.clientUI`. They take a `ToastRequest`, a `DialogRequest` as JSON text, and ids. If the
 * argument is wrong, the answer is 0 or false.
 */
export const nativeUIRequests = {
  UICallToastCreate: { argument: anything, answer: shape<number> },
  UICallToastDestroy: { argument: anything, answer: shape<boolean> },
  UICallDialogCreate: { argument: anything, answer: shape<number> },
  UICallDialogDestroy: { argument: anything, answer: shape<boolean> },
} as const satisfies RequestTable;
