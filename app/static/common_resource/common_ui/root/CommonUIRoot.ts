import { type Component, defineAsyncComponent, shallowReactive, watch } from 'vue';
import { CrossPageEvent } from '@kit/classroom/events';
import { taggedLog, writeError } from '@kit/classroom/log';
import { emitEvent, onEvent, pageApi } from '@kit/classroom/pageApi';
import { syncStoreAction } from '@kit/classroom/sync';
import {
  ActionName,
  boxes,
  COMMON_UI_KEY_CODE_RESET,
  COMMON_UI_RESIDENT_MULTIPLE,
  CommonUIEvent,
  CommonUIProp,
  CommonUIType,
  isResidentName,
  onlyShowing,
} from '@kit/overlays/names';
import type { Bounding, OverlayParams, OverlayReport } from '@kit/overlays/types';
import { CommonUIQueue, type Entry } from './CommonUIQueue';
import { propertiesOf, type RenderedKind, renderedKinds } from './options';
import { registerResetGestures } from './resetGestures';
import type { Components, Notices } from './types';

declare global {
  interface Window {
    UIInject?: CommonUIRoot['UIInject'];
  }
}

const log = taggedLog('[common-ui]');

const PRELOAD_MS = 100;
/** The opener removes an empty view. If it has not done so after this time, the view removes itself. */
const EMPTY_FOR_MS = 1000;
const FIRST_REQUEST_WITHIN_MS = 10_000;
/** The school's copy of this page fetches each overlay's code over the network. */
const CODE_WITHIN_MS = 10_000;

/** Kinds that end by themselves. Their end is only known from their own reports. */
const autoCloseType: unknown[] = [CommonUIType.Toast, CommonUIType.Preload];
const withLargeParams: unknown[] = [CommonUIType.ScreenshotAnimation, CommonUIType.ResultFeedback];

interface Shown {
  /** Each request has a new key, so that its component is created anew. */
  key: number;
  component: Component;
  properties: object;
}

/** A text that is not JSON is used as it is. */
function paramsOf(given: unknown): OverlayParams {
  try {
    return ((typeof given === 'string' ? JSON.parse(given) : given) ?? {}) as OverlayParams;
  } catch {
    return given as OverlayParams;
  }
}

const reportClose = (entry: Entry): void => emitEvent(CommonUIEvent.onCloseClick, entry);

/** Takes the requests of one overlay view and knows what it shows. */
export class CommonUIRoot {
  currentCommonUIName = '';
  readonly commonUIQueue = new CommonUIQueue();
  readonly shown = shallowReactive(new Map<RenderedKind, Shown>());
  private bounding?: Bounding;
  private lastKey = 0;
  private leaving?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly components: Components,
    private readonly notices: Notices,
  ) {}

  _start(): void {
    window.UIInject = this.UIInject;
    onEvent<{ name?: string; all?: boolean; componentName?: string } | undefined>(
      CrossPageEvent.commonUIClose,
      (data) => {
        if (data?.name !== this.currentCommonUIName) return;
        if (data.all) this.closeAll();
        else if (data.componentName) this.closeComponent(data.componentName);
      },
    );
    onEvent<OverlayReport | undefined>(CommonUIEvent.onCloseClick, (data, { sourceID }) => {
      if (!autoCloseType.includes(data?.type) || !(this.isShared() || sourceID === pageApi.__containerId__)) return;
      this.commonUIQueue.removeByName(data?.componentName);
      this.leaveIfEmpty();
    });
    onEvent(CrossPageEvent.commonUIGlobalErrorReset, () => this.isShared() && this.handlerError());
    watch(
      () => this.commonUIQueue.number,
      (number) => this.tellSize(number),
    );
    watch(
      () => this.commonUIQueue.getValue(),
      (entries) => entries.length > 0 && this.takeInput(entries.map(({ type }) => type)),
    );
    if (pageApi.__containerId__) this.leaveIfEmpty(FIRST_REQUEST_WITHIN_MS);
  }

  /** Called by the opener's script. */
  readonly UIInject = (name: string, type: string, given?: unknown): void => {
    log.info('commonui-UIInject:', name, type);
    if (!withLargeParams.includes(type)) log.info('commonui-UIInject params', given);
    const params = paramsOf(given);
    const wasShared = this.isShared();
    this.currentCommonUIName = name;
    this.bounding = params.bounding;
    if (this.isShared() && !wasShared) registerResetGestures(() => this.handlerError());
    if (params.__reset) {
      log.info('初始检测，把之前已经创建元素删除(常见 刷新room, 而 common-ui bv已存在)');
      this.handlerClose('all');
    }
    const entry = { type, componentName: params.componentName };
    if (type) this.commonUIQueue.add(entry);
    if (type && !this.show(entry, params)) {
      log.error('未知类型', type);
      this.commonUIQueue.removeByType(type);
      reportClose(entry);
    }
    this.leaveIfEmpty();
  };

  /** Closes the overlays of one kind, or "all". */
  handlerClose(kind: string): void {
    const isMeant = (one: string): boolean => kind === 'all' || kind === one;
    if (kind === 'all') this.commonUIQueue.clear();
    else this.commonUIQueue.removeByType(kind);
    if (isMeant(CommonUIType.Dialog)) this.notices.closeCommonUIDialogs();
    if (isMeant(CommonUIType.CameraUpload) && this.shown.has('CameraUpload')) syncStoreAction('setOpenMyCamera', false);
    for (const one of renderedKinds.filter(isMeant)) this.shown.delete(one);
    this.leaveIfEmpty();
  }

  /** After an error the overlay might never end by itself, so it is closed now. */
  fail(error: unknown, component?: string, info?: string): void {
    writeError('[common-ui] [errorHandler] err:', error, 'vm:', component, 'info:', info);
    emitEvent(CrossPageEvent.commonUIGlobalErrorReset);
    if (this.isShared()) return;
    // For a dialog, a close would count as an answer that the pupil has not given.
    this.commonUIQueue
      .getValue()
      .filter(({ type }) => type !== CommonUIType.Dialog)
      .forEach(reportClose);
    this.handlerClose('all');
  }

  private isShared = (): boolean => this.currentCommonUIName === COMMON_UI_RESIDENT_MULTIPLE;

  /** Returns whether the kind is known. */
  private show(entry: Entry, params: OverlayParams): boolean {
    if (entry.type === CommonUIType.Preload) setTimeout(() => reportClose(entry), PRELOAD_MS);
    else if (entry.type === CommonUIType.Dialog) this.notices.openCommonUIDialog(params);
    else if (entry.type === CommonUIType.Toast) this.notices.showCommonUIToast(params);
    else return this.render(entry, params);
    return true;
  }

  private render(entry: Entry, params: OverlayParams): boolean {
    const kind = renderedKinds.find((one) => one === entry.type);
    const load = kind && this.components[kind];
    if (!load) return false;
    const properties = {
      ...propertiesOf[kind](params, this.currentCommonUIName),
      handlerClose: () => this.handlerClose(kind),
    };
    const component = defineAsyncComponent({ loader: load, timeout: CODE_WITHIN_MS });
    this.shown.set(kind, { key: ++this.lastKey, component, properties });
    return true;
  }

  private closeAll(): void {
    log.info('置底检测, 把未删除元素, 全部删除');
    this.handlerClose('all');
    // This request comes from the opener, which shrinks the view itself.
    clearTimeout(this.leaving);
  }

  /** Only dialogs have to be closed here. The other kinds close themselves. */
  private closeComponent(name: string): void {
    log.info('删除组件', name);
    if (this.notices.closeCommonUIDialogs(name) !== name) return;
    this.commonUIQueue.removeByName(name);
    this.leaveIfEmpty();
  }

  private handlerError(): void {
    this.handlerClose('all');
    emitEvent(COMMON_UI_KEY_CODE_RESET, CommonUIProp.ResidentMultiple);
    emitEvent(ActionName.setMiniSizeBrowserView, { name: this.currentCommonUIName });
  }

  /** Set here too, because the school's copy of the overlay library does not set it when it opens a view. */
  private takeInput(types: string[]): void {
    const isClickedThrough = types.every((type) => onlyShowing.includes(type));
    // Otherwise the next key press would go to the button in the class that has opened the box.
    const takesKeys = types.some((type) => boxes.includes(type));
    pageApi.bvManager
      .updateBrowserView?.({ id: pageApi.__containerId__, isClickedThrough, takesKeys })
      .catch(log.error);
  }

  /** Informs class pages that listen. The opener itself changes the size of the view. */
  private tellSize(number: number): void {
    const { currentCommonUIName: name, bounding } = this;
    if (!isResidentName(name)) return;
    log.info('commonUIQueue.number', number);
    this.commonUIQueue.printf();
    log.info(number > 0 ? 'commonUIQueue，可见，兜底检测' : 'commonUIQueue 长度为0，触发变小不可见 兜底检测');
    if (number > 0) emitEvent(ActionName.setDefaultSizeBrowserView, { name, bounding });
    else emitEvent(ActionName.setMiniSizeBrowserView, { name });
  }

  /** An empty view is invisible but still takes the clicks that are meant for the class. */
  private leaveIfEmpty(afterMs = EMPTY_FOR_MS): void {
    clearTimeout(this.leaving);
    if (this.commonUIQueue.number > 0) return;
    const leave = isResidentName(this.currentCommonUIName) ? 'setMiniSizeBrowserView' : 'destroyBrowserView';
    this.leaving = setTimeout(
      () => void pageApi.bvManager[leave]?.({ id: pageApi.__containerId__ }).catch(log.error),
      afterMs,
    );
  }
}
