import { once } from 'lodash-es';
import type { DialogRequest, ToastRequest } from '@/enum/clientUI';
import { CommonData } from '../classroom/commonData';
import { ClassroomBusKey, CrossPageEvent } from '../classroom/events';
import { getByPath } from '../classroom/getByPath';
import { write } from '../classroom/log';
import { emitEvent, onEvent, pageApi } from '../classroom/pageApi';
import { classroomBus, returnData } from '../classroom/sync';
import { type CommonUIContainer, log, start } from './container';
import { defaultSize, getCoursewareBounding, getTextWidth, HotWordBounding, UIDefaultBounding } from './geometry';
import { CommonUIHub } from './hub';
import { ActionName, COMMON_UI_KEY_CODE_RESET, CommonUIEvent, CommonUIType, residencyLists } from './names';
import { Praises } from './Praises';
import { getCameraSkin, getDialogSkin, getResultSkin, getSkinKey, getThemePath } from './skins';
import type { EventRules, OverlayParams, OverlayReport } from './types';

export type ToastOptions = string | (ToastRequest & { isProxy?: boolean });

interface Button {
  text?: string;
  /** The dialog stays until this calls `done`. Without `onClick`, a click closes the dialog. */
  onClick?: (done: () => void) => unknown;
}

export interface DialogOptions extends DialogRequest {
  confirmBtn?: Button | null;
  closeBtn?: Button | null;
  rightCloseBtn?: Button | boolean;
  /** With false, the overlay page shows the dialog instead of the client. */
  useZI2Dodeve?: boolean;
  name?: string;
}

/** What the opener does when the overlay reports an event; `done` closes the overlay. */
type Rules = Partial<Record<CommonUIEvent, (done: () => void, data?: OverlayReport) => unknown>>;

type Kind = keyof Awaited<ReturnType<typeof UIDefaultBounding>>;

const nameOf = (kind: CommonUIType, below = 1000): string =>
  `${kind[0].toLowerCase()}${kind.slice(1)}_${Math.floor(Math.random() * below)}`;

/** Reads again until there is a value, and keeps that. */
function keptOnceKnown<Value>(read: () => Value): () => Value {
  let value: Value;
  return () => (value ||= read());
}

const closeChat = (): void => classroomBus.$emit(ClassroomBusKey.ON_CLOSE_CLICK);

/** What a class page calls to show an overlay. Fields that the overlay also needs are added to the caller's data. */
export class CommonUIFacade {
  readonly useClientUI = residencyLists.TransientSingle.includes(CommonUIType.Dialog);

  readonly getScoreStatus = keptOnceKnown(() => CommonData.getScoreStatus?.() ?? 0);
  readonly getGroupId = keptOnceKnown(() => CommonData.getGroupId());
  readonly getInitData = keptOnceKnown(() => CommonData.getInitData());
  readonly getCurrentRoom = keptOnceKnown(() => CommonData.getCurrentRoom());
  readonly getLessonId = keptOnceKnown(() => CommonData.getLessonId());
  readonly getCourseId = keptOnceKnown(() => CommonData.getCourseId());

  // @offered: the next five.
  readonly getLiveRoomId = keptOnceKnown(() => CommonData.getLiveRoomId());
  readonly defaultSize = defaultSize;
  readonly UIDefaultBounding = UIDefaultBounding;
  readonly HotWordBounding = HotWordBounding;
  readonly getTextWidth = getTextWidth;

  /** @offered */
  readonly getCommonParams = once(() => {
    const policy = CommonData.getPolicy();
    return {
      appConfig: this.getInitData()?.appConfig ?? {},
      uid: CommonData.getUid(),
      lessonId: this.getLessonId(),
      courseId: this.getCourseId(),
      pathInfo: CommonData.getPathInfo(),
      liveRoomId: this.getLiveRoomId(),
      extData: CommonData.getStuExtData(),
      currentRoom: this.getCurrentRoom(),
      policy: typeof policy === 'object' ? JSON.stringify(policy) : policy,
      pathMode: CommonData.getPathMode() || '',
    };
  });

  private stopWaitingForCamera = (): void => {};
  private readonly praises = new Praises((praise, ended) =>
    this.animate('SinglePraise', praise, {
      onCloseClick(done) {
        done();
        ended();
      },
    }),
  );

  constructor(readonly commonUIHub: CommonUIHub) {}

  /** Called once, by the page that owns the overlays. */
  createCommonUiBv(): void {
    onEvent<{ type?: string; param: ToastOptions } | undefined>(CommonUIEvent.createCommonUiBv, (data) => {
      log.info('createCommonUiBv', data);
      if (data?.type === CommonUIType.Toast) this.genToast(data.param);
    });
    onEvent(COMMON_UI_KEY_CODE_RESET, () => this.commonUIHub.keyCodeReset());
    classroomBus.$on<{ isBind?: boolean } | undefined>(ClassroomBusKey.BIND_CLOSE_CHATBV, (data) => {
      log.info('绑定chatbv事件', data?.isBind);
      document.body[data?.isBind ? 'addEventListener' : 'removeEventListener']('mousedown', closeChat);
    });
    this.destroyAll();
  }

  destroyAll(): void {
    onEvent(CrossPageEvent.closeAllUiBv, () => {
      this.praises.clear();
      this.commonUIHub.destroyAllUI();
    });
  }

  toast(options: ToastOptions): void {
    const isProxy = typeof options === 'object' && options?.isProxy;
    if (isProxy) emitEvent(CommonUIEvent.createCommonUiBv, { type: CommonUIType.Toast, param: options });
    else this.genToast(options);
  }

  genToast(options: ToastOptions): void {
    write('[toast]', options);
    try {
      pageApi.clientUI.toast(options);
    } catch (error) {
      log.error(error, 'toastSize-error');
    }
  }

  async dialog({ useZI2Dodeve = this.useClientUI, ...options }: DialogOptions = {}): Promise<
    { close(): void } | CommonUIContainer
  > {
    if (useZI2Dodeve) {
      try {
        return pageApi.clientUI.dialog({ title: '提示', ...options });
      } catch (error) {
        log.error('useZI2Dodeve dialog has error', error);
      }
    }
    const name = options.name || nameOf(CommonUIType.Dialog, 10_000);
    const ruleOf = (event: CommonUIEvent, button?: Button | null) => (done: () => void) => {
      log.info(name, `${event}-dialog`);
      return typeof button?.onClick === 'function' ? button.onClick(done) : done();
    };
    const rules = {
      onConfirmClick: ruleOf('onConfirmClick', options.confirmBtn),
      onCloseClick: ruleOf('onCloseClick', options.closeBtn),
    };
    return this.open('Dialog', options, rules, name);
  }

  /** @offered */
  async preload(): Promise<void> {
    await this.commonUIHub.preload({
      name: nameOf(CommonUIType.Preload, 10_000),
      params: {},
      bounding: await defaultSize(),
    });
    log.info('preload 创建成功');
  }

  /** @offered */
  async screenShotAnimation(base64: string): Promise<void> {
    const [kind, bounding] = [CommonUIType.ScreenshotAnimation, await defaultSize()];
    const params = { base64, screenBounding: getCoursewareBounding() ?? bounding };
    start(this.commonUIHub.open(kind, { name: nameOf(kind), bounding, params }));
  }

  async resultFeedback(data: OverlayParams & { resultFeedbackFinish?: () => void } = {}): Promise<void> {
    Object.assign(data, {
      appConfig: { label: getByPath(this.getInitData(), 'appConfig.label') ?? [] },
      scoreStatus: this.getScoreStatus(),
      currentRoom: this.getCurrentRoom(),
      hasThemePath: getThemePath(),
      lessonId: this.getLessonId(),
      courseId: this.getCourseId(),
      skin: getResultSkin(),
      primarySkinKey: getSkinKey(),
    });
    await this.open('ResultFeedback', data, {
      onCloseClick(done) {
        if (typeof data.resultFeedbackFinish === 'function') {
          log.info('resultFeedback-resultFeedbackFinish');
          data.resultFeedbackFinish();
        }
        log.info(data.componentName, 'resultFeedback-onCloseClick');
        done();
      },
    });
  }

  async helpCenter(): Promise<void> {
    await this.open('HelpCenter', { skin: getDialogSkin() });
  }

  async energyShow(data: OverlayParams = {}): Promise<void> {
    log.info('[energyShow]:', Object.assign(data, { groupId: this.getGroupId() }));
    await this.open('EnergyShow', data);
  }

  /** Without a callback the result goes to the window's pages as "OnReturnData". */
  async cameraUpload(data: OverlayParams, callback?: (result: OverlayReport | undefined) => void): Promise<void> {
    log.info('[cameraUpload]:', data);
    this.repeatEarlyClose();
    await this.open(
      'CameraUpload',
      { ...data, skin: getCameraSkin() },
      {
        onConfirmClick(done, result) {
          log.info('拍照以后回调 ReturnData cameraUpload', result, 'cameraUploadBox-onConfirmClick');
          if (callback) callback(result);
          else returnData(ActionName.cameraUpload, result);
          done();
        },
      },
    );
  }

  /** A request to close the camera is lost while its page is still loading. It is repeated when the page is ready. */
  private repeatEarlyClose(): void {
    this.stopWaitingForCamera();
    let isClosed = false;
    const stops = [
      classroomBus.$on(ClassroomBusKey.ON_CLOSE_CAMERAUPLOAD, () => (isClosed = true)),
      onEvent<{ key?: string; data?: unknown } | undefined>(CrossPageEvent.listenToVuexChange, (change) => {
        if (change?.key !== 'setOpenMyCamera' || !change.data) return;
        this.stopWaitingForCamera();
        if (isClosed) classroomBus.$emit(ClassroomBusKey.ON_CLOSE_CAMERAUPLOAD);
      }),
    ];
    this.stopWaitingForCamera = () => stops.forEach((stop) => stop());
  }

  singlePraise = (data: OverlayParams = {}): Promise<void> => this.praises.add(data);
  // @offered: the next two.
  knockblackboard = (data?: OverlayParams): Promise<void> => this.animate('Knockblackboard', data);
  bigSkill = (data?: OverlayParams): Promise<void> => this.animate('BigSkill', data);

  private async animate(kind: Kind, data?: OverlayParams, rules?: Rules): Promise<void> {
    log.info(`[${kind}]:`, data);
    await this.open(kind, data ?? {}, rules);
  }

  private async open(
    kind: Kind,
    params: OverlayParams,
    rules: Rules = {},
    name = nameOf(kind),
  ): Promise<CommonUIContainer> {
    const done = (): void => start(container.destroy(name));
    const eventRules: EventRules = {};
    for (const event of Object.keys(rules) as CommonUIEvent[]) {
      // If the opener's rule fails, at once or later, the view must not stay over the class.
      eventRules[event] = (data) =>
        void (async () => rules[event]?.(done, data))().catch((error: unknown) => {
          log.error(error);
          done();
        });
    }
    const bounding = (await UIDefaultBounding())[kind];
    const container = await this.commonUIHub.open(kind, { name, params, bounding, eventRules });
    return container;
  }
}

export const commonUIFacade = new CommonUIFacade(new CommonUIHub()._start());
