/*
 * Starts the permanent containers of a room along with its lecture, registers the others for the
 * signals that will open them, and hooks into the handling of signals. `_bootstrap` sets the
 * present room, on which the arguments and the waiting for downloads depend; `_stop` clears it, so
 * that late answers find no room. When each permanent container has loaded or failed, a settling
 * time follows, then the stage changes and the waiting callbacks run. From then on a signal is
 * held until its resources have come or failed, and its outcome is passed to listeners, the room
 * page and monitoring.
 */
import { EventEmitter } from 'node:events';
import type { Container, StartOptions } from '@/business/container/Container';
import { containerMethod } from '@/business/container/ContainerMethod';
import { type SignalContainerManager, signalContainerManager } from '@/business/container/SignalContainerManager';
import { handleRetryContainer } from '@/business/container/retry';
import type { ContainerFailure, Params } from '@/business/container/types';
import { downloadManager } from '@/business/download/downloadManager';
import { type RuntimeContainerConf, type SourceManager, sourceManager } from '@/business/download/source-manager';
import { type NowSignalData, TidResourceDownload } from '@/business/download/TidResourceDownload';
import type { Consumed, SignalHook } from '@/business/signal/containers';
import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import { apmTool } from '@/common/monitor';
import { PC_STAGE_ENUM } from '@/config/businessConfig';
import { appState } from '@/data/appState';
import { commonData } from '@/data/commonData';
import { localData } from '@/data/localData';
import { ContainerName, ContainerType } from '@/enum/baseContainer';
import { IAPMToolPointName } from '@/enum/common';
import { BrowserViewNameAlias } from '@/enum/container';
import { ILectureUpdateEventName } from '@/enum/lecture';
import { ContainerSignalType, ContainerSignalTypeText } from '@/enum/signal';
import { ContainerSetupLog as log } from '@/logger';
import { errorJson } from '@/utils/errors';
import { isObject } from '@/utils/kinds';
import { LectureUpdateBus } from '../lecture/LectureUpdateBus';
import type { LectureConfig } from '../lecture/types';
import { PCStageSwitch } from '../stage';
import { containerArgs, permanentArgs, type RoomContainer } from './containerArgs';

/** Time for the loaded permanent containers to set themselves up. */
const SETTLE_MS = 500;

/** Tells for each source type whether its permanent container has loaded. */
export type ReadyStatus = Readonly<Record<number, boolean>>;

/**
 * The source type travels with the status because it becomes the key in `ReadyStatus`.
 */
interface StartResult {
  status: boolean;
  sourceType: number;
}

/** Listeners are removed when the room ends. */
interface SetupEvents {
  signalHandled: [Consumed];
  containerError: [ContainerFailure];
}

/** The present room, from its bootstrap to its end. */
interface Room {
  /**
   * The arguments for the pages are read from here, so it has to be set before a container starts.
   */
  config: LectureConfig;
  mainWindow: MainWindow;
  /**
   * Belongs to this room alone and is closed with it.
   */
  tidResourceDownloader: TidResourceDownload;
  /**
   * Unset until the permanent containers have answered.
   */
  settling?: NodeJS.Timeout;
}

/**
 * The two questions asked of the course-ware, so that a fixed list can take the place of the real
 * manager.
 */
export type Sources = Pick<SourceManager, 'getNowRuntimeContainerConf' | 'isPremanent'>;

/** Builds the containers of a room from its course-ware, and announces when the room is ready for signals. */
export class RoomContainerSetup extends EventEmitter<SetupEvents> {
  private static instance: RoomContainerSetup | undefined;

  /**
   * Undefined between rooms. Asynchronous steps compare it with the room they began in to see
   * whether that one is still present.
   */
  private room: Room | undefined;
  /**
   * Counts on over the rooms and is not set back by `_stop`. Two containers take 3990 and 3991,
   * and the next room goes on with 3992.
   */
  private containerZIndex = 3990;
  /**
   * `_stop` puts a new object here and does not empty the old one, so a status that a callback has
   * kept does not change.
   */
  private _permanentSourceType: Record<number, boolean> = {};
  /**
   * Kept apart from the status table, which is also empty for a room that is ready but has no
   * permanent container.
   */
  private _permanentDone = false;
  private _permanentDoneCB: ((status: ReadyStatus) => void)[] = [];

  /**
   * The gate comes as a function because each room needs a new one; the other two serve all rooms
   * of this setup.
   */
  constructor(
    private readonly facade: SignalContainerManager = signalContainerManager,
    private readonly sources: Sources = sourceManager,
    private readonly makeGate = () => new TidResourceDownload(),
  ) {
    super();
  }

  static getInstance(): RoomContainerSetup {
    return (this.instance ??= new RoomContainerSetup());
  }

  /**
   * The order matters. The room is set before its containers, because permanent ones read the
   * config through `makeContainerArgs` while they are being set up, and the hook is in place
   * before containers are added. The facade gets a function, so the arguments are worked out when
   * it asks for them.
   */
  _bootstrap({ config, mainWindow }: { config: LectureConfig; mainWindow: MainWindow }): void {
    this.facade._bootstrap(config, mainWindow, () => this.makeContainerArgs());
    const room = (this.room = { config, mainWindow, tidResourceDownloader: this.makeGate() });
    this.injectSignalManage(room);
    this.setupNowRoomContainer(room);
    this.bindEvent(room);
  }

  /** Forgets the containers. Their views end with the room window. Callbacks that still wait are dropped. */
  async _stop(): Promise<void> {
    log.info('roomContainerManager _stop');
    // Without this, the timer of the ended room could announce the next one as ready.
    clearTimeout(this.room?.settling);
    this.room?.tidResourceDownloader.close();
    // Containers that answer from now on find another room than their own, and start no settling
    // timer.
    this.room = undefined;
    this.removeAllListeners();
    this._permanentSourceType = {};
    this._permanentDone = false;
    this._permanentDoneCB = [];
    this.facade._stop();
    // The state of this class is already cleared before this wait, so nothing here depends on how
    // long the containers take.
    await this.facade._containerManageStop();
  }

  /** While no room is open, the callback waits for the next one. */
  whenPermanentInitDone(callback: (status: ReadyStatus) => void): void {
    // Runs at once and synchronously when the room is ready; otherwise it is called one time and
    // then forgotten.
    if (this._permanentDone) callback(this._permanentSourceType);
    else this._permanentDoneCB.push(callback);
  }

  /**
   * Without a room the config is undefined, and the arguments rest on the application's data
   * alone.
   */
  makeContainerArgs(): Params {
    return containerArgs(this.room?.config);
  }

  /** Waits for the resources of a signal. The signal goes on even if they have failed to come. */
  async handleSignalDownloadSource(nowSignalData: NowSignalData): Promise<true> {
    // With no room there is nothing to wait for, and the signal goes on directly.
    await this.room?.tidResourceDownloader.handleTid(nowSignalData);
    return true;
  }

  /**
   * Describes the containers in the order of the course-ware, which also fixes their z-indexes.
   * Then it separates those that start now from those that are only registered until a signal
   * needs them.
   */
  private setupNowRoomContainer(room: Room): void {
    const isAI = Boolean(room.config.isAI);
    const id = String(isAI ? appState._getRoomState().liveRoomId : commonData.getLiveRoomId());
    const list = this.sources.getNowRuntimeContainerConf(id).map((conf) => this.makeContainerData(conf, room));
    log.info('setupNowRoomContainer', { isAI, id, names: list.map(({ name }) => name) });
    // A class without containers still has its teacher and its chat, so it becomes ready like any other.
    if (list.length === 0) log.error('setupNowRoomContainer containerConfig 为空!!!');
    const permanent = list.filter(({ sourceType }) => this.sources.isPremanent(sourceType));
    for (const container of list) {
      // `startPermanent` adds these itself, since it needs the container that comes back.
      if (permanent.includes(container)) continue;
      const { name } = container;
      // A view that is left from the room's last lecture would never be closed.
      if (room.mainWindow.checkAlive(name)) room.mainWindow.destroyBrowserView({ name });
      this.facade._addContainer(container);
    }
    // Not awaited, as a page may take long to load. The permanent containers are nevertheless
    // added before this call returns, so the signal side gets its list when they are already
    // registered.
    void this.initPermanent(permanent, room);
    this.facade._containerSignalManageAddContainer(list);
  }

  private makeContainerData(conf: RuntimeContainerConf, { mainWindow }: Room): RoomContainer {
    // Without a saved position the container lies at 0, 0.
    const { x = 0, y = 0 } = localData.get<{ x?: number; y?: number }>('BVconstSize') ?? {};
    // The time is cut to whole seconds: a clock of 12,345 ms gives `cache=12000`.
    const query = `?isContainer=1&cache=${Math.floor(Date.now() / 1000) * 1000}`;
    return {
      ...conf,
      resourceSplit: Number(conf.resourceSplitConfig ?? 0),
      mainWindow,
      name: conf.containerName,
      rootPath: conf.path,
      type: ContainerType.WEBVIEW,
      zIndex: this.containerZIndex++,
      // The room page gives a container its real size when there is something to show.
      location: { x: Math.round(x), y: Math.round(y), width: 1, height: 1 },
      urlSearch: { hash: query, search: query },
      parentBVName: BrowserViewNameAlias.ROOM,
    };
  }

  private async initPermanent(list: readonly RoomContainer[], room: Room): Promise<void> {
    // `startPermanent` turns errors into a status, so one failure cannot make the whole wait fail.
    // An empty list is done at once and still gets its settling time.
    const results = await Promise.all(list.map((description) => this.startPermanent(description)));
    // The room may have ended, or another may have begun, while the pages were loading.
    if (room === this.room) room.settling = setTimeout(() => this.permanentInitDone(results), SETTLE_MS);
  }

  /** A container that cannot start does not hold the room back. */
  private async startPermanent(description: RoomContainer): Promise<StartResult> {
    // Building the arguments stands inside the `try` as well, so a folder whose address cannot be
    // made counts as a failed start.
    try {
      const container = this.facade._addContainer(description);
      if (!container) throw new Error(`no container ${description.name}`);
      // The later arguments win: the real paths and `resourceSplit` replace the empty values and
      // the 0 of the general ones.
      const params = { ...this.makeContainerArgs(), ...permanentArgs(description) };
      return await this.handleSetupContainer({ x: 0, y: 0, width: 1, height: 1, params }, container);
    } catch (error) {
      log.error('setupNowRoomContainer failed', errorJson(error));
      return { status: false, sourceType: description.sourceType };
    }
  }

  /**
   * `status` lives outside the attempts because the result of the retry helper is not read. One
   * completed attempt sets it to true, and a failure never sets it back.
   */
  private async handleSetupContainer(options: StartOptions, container: Container): Promise<StartResult> {
    const { sourceType } = container;
    let status = false;
    // Resolves with false on failure and does not reject, so the helper can tell from the value
    // how the attempt went.
    const attempt = (): Promise<boolean> =>
      new Promise((resolve) => {
        const onComplete = (): void => {
          log.info(`initPermanent onComplete, sourceType=${sourceType}`);
          resolve((status = true));
        };
        const onError = (failure: ContainerFailure): void => {
          log.error('initPermanent error args', failure);
          resolve(false);
        };
        // The promise of `start` is not used; the outcome comes through the two callbacks.
        void container.start({ ...options, onComplete, onError });
      });
    await handleRetryContainer(attempt, 1);
    return { status, sourceType };
  }

  private permanentInitDone(results: readonly StartResult[]): void {
    // A closing room may not become ready. Its stage would stay, and the next room could not announce that it is ready.
    if (this.room?.mainWindow.isEnding) return;
    const failed = (error: unknown): void => log.error('permanentInitDone', errorJson(error));
    // Filled before anyone is told. A loaded container of type 81 gives `{ 81: true }`; of two
    // with the same type, the last counts.
    for (const { status, sourceType } of results) this._permanentSourceType[sourceType] = status;
    // Not awaited, so a stage that fails to change is logged and the callbacks still run.
    PCStageSwitch(PC_STAGE_ENUM.ENTER_ROOM_READY, {}).catch(failed);
    // Set before the callbacks run. One that registers another callback gets it answered at once;
    // it would otherwise stay in a list that has already been emptied.
    this._permanentDone = true;
    for (const callback of this._permanentDoneCB.splice(0)) {
      // One callback opens the live connection. It must run even if another one fails.
      try {
        callback(this._permanentSourceType);
      } catch (error) {
        failed(error);
      }
    }
  }

  private injectSignalManage(room: Room): void {
    const hook: SignalHook = {
      // The notice goes out before the wait, so it is not delayed by a download. The returned
      // promise is what holds the signal back.
      signalArrived: ({ container: { name }, signalType, signal, conf: { rootPath }, isPast }) => {
        containerMethod.beforeSignal(name, signalType);
        log.info(`beforeSignalHandled sig_id=${signal.sig_id}`);
        return this.handleSignalDownloadSource({
          signal,
          actionType: signalType,
          container: { name, rootPath },
          isPast,
        });
      },
      // Only a reset of the course brings the room page to the top; a reset of another container
      // leaves the order of views alone. The signal goes on when `next` is called.
      beforeSignalHandled: ({ container: { name }, signalType }, next) => {
        if (name === ContainerName.courseContainer && signalType === ContainerSignalType.Reset) {
          room.mainWindow.setTopBrowserView(BrowserViewNameAlias.ROOM);
        }
        log.info('before signal handled');
        next();
      },
      afterSignalHandled: (consumed) => {
        const { container, signalType, signal } = consumed;
        containerMethod.afterSignal(container.name, signalType);
        const type = ContainerSignalTypeText[signalType];
        log.info(`afterSignalHandled sig_id=${signal.sig_id} type=${type} name=${container.name}`);
        // Normal signals leave the downloads as they are; other types let the manager drop what is
        // outdated.
        if (signalType !== ContainerSignalType.Normal) downloadManager.dropOutdated();
        this.emit('signalHandled', consumed);
      },
      // The room page gets each failure under the name `CONTAINER_TIMEOUT`, whatever its cause;
      // `task` in the data tells which step failed.
      errorSignalHandled: (failure) => {
        this.emit('containerError', failure);
        LectureUpdateBus.dispatchToRenderer({ event: ILectureUpdateEventName.CONTAINER_TIMEOUT, data: failure });
        const { task, sourceType } = failure;
        apmTool._log2APMV2({ point: IAPMToolPointName.CONTAINER_ERROR, task, sourceType });
      },
    };
    this.facade._containerSignalManageInject(hook);
  }

  /**
   * Holds on to the gate of its own room, so a retry does not reach the gate of a later one.
   */
  private bindEvent({ tidResourceDownloader }: Room): void {
    LectureUpdateBus.listenRendererAction(({ event, data }) => {
      if (event !== ILectureUpdateEventName.RETRY_TID_RESOURCE_INTERCEPT || !isObject(data)) return;
      // `late` is empty when there is nothing to repeat. Otherwise the signal that went on without
      // its package is handled again.
      void tidResourceDownloader.reTryTid(data.tid).then((late) => late && this.facade._repeatTurn(late));
    });
  }
}

/**
 * Created when the module loads; later calls of `getInstance` return the same object.
 */
export const roomContainerManager = RoomContainerSetup.getInstance();
