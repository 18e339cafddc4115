import { readFileSync } from 'node:fs';
import { join, sep } from 'node:path';
import { type SignalContainerManager, signalContainerManager } from '@/business/container/SignalContainerManager';
import type { ContainerFailure } from '@/business/container/types';
import { isCocos, sourceManager } from '@/business/download/source-manager';
import { dataOf } from '@/business/signal/common/signalData';
import { SIGNAL_FILE, SignalStore, SignalStoreDataMode } from '@/business/signal/localSignalPlayer/SignalStore';
import {
  type AIAction,
  type CloseSignalInfo,
  type Consumed,
  IAISignalAction,
  type ResolvedAction,
} from '@/business/signal/containers';
import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import type { PageOfRoom } from '@/common/application/windows/room/RoomMessages';
import { sourceNameNoMap } from '@/config/sourceType';
import { appState } from '@/data/appState';
import { Hooks } from '@/enum/baseContainer';
import { AISignalPlayerIpcEvent as Event } from '@/enum/signal';
import { LocalSignalLog as log } from '@/logger';
import { errorJson } from '@/utils/errors';
import type { LectureConfig } from '../lecture/types';
import { addressOf } from '../roomContainerSetup/containerArgs';
import { roomContainerManager, type RoomContainerSetup } from '../roomContainerSetup/RoomContainerSetup';

type PlayAnswer = { status: 0; data: object } | { status: 1; errmsg: string };
type Answer = (answer: PlayAnswer) => void;

/** A result does not name its action, only the container and the type of the signal. */
const keyOf = ({ sourceType, signalType }: Pick<CloseSignalInfo, 'sourceType' | 'signalType'>): string =>
  `${sourceType}_${signalType}`;

/** Holds the signals of an AI lesson and sends them to their containers when the room page asks for them. */
export class AISignalPlayer {
  private static instance: AISignalPlayer | undefined;

  private mainWindow: MainWindow | undefined;
  private stopListening: (() => void) | undefined;
  private signalStore = new SignalStore();
  private _videoThumbnailConf: { prefix: string; config: unknown } | undefined;
  /** For each kind of action, the oldest request comes first, because containers work in this order. */
  private readonly playActionResolves = new Map<string, Answer[]>();
  /** The actions that have been carried out in this room. */
  private dispatchCache: ResolvedAction[] = [];
  /** The view that is told when a container fails: the one that got the latest reply, or all views if there is none. */
  private _cacheTargetId = 0;

  constructor(
    private readonly setup: RoomContainerSetup = roomContainerManager,
    private readonly facade: SignalContainerManager = signalContainerManager,
  ) {}

  static getInstance(): AISignalPlayer {
    return (this.instance ??= new AISignalPlayer());
  }

  _bootstrap({ sourceConfig }: LectureConfig, mainWindow: MainWindow): void {
    this.mainWindow = mainWindow;
    const signals = sourceConfig?.[sourceNameNoMap.LBP_SIGNAL]?.path;
    const thumbnails = sourceConfig?.[sourceNameNoMap.THUMBNAIL]?.path;
    if (signals) this.readSignals(join(signals, SIGNAL_FILE));
    else log.error('not found AI signalPath path config!!');
    if (thumbnails) this._parseVideoThumbnail(thumbnails);
    else log.error('not found AI video thumbnail path config!!');
    this._bindEvent(mainWindow);
  }

  /** Forgets the actions of this room, so that they do not count in the next one. */
  _stop(): void {
    this.stopListening?.();
    for (const answer of [...this.playActionResolves.values()].flat())
      answer({ status: 1, errmsg: 'the lesson has ended' });
    this.mainWindow = this.stopListening = this._videoThumbnailConf = undefined;
    this.signalStore = new SignalStore();
    this.playActionResolves.clear();
    this.dispatchCache = [];
    this._cacheTargetId = 0;
  }

  isRunning = (): boolean => this.mainWindow !== undefined;

  _handleAfterSignalHandle({ container: { sourceType }, signalType, failure }: Consumed): void {
    const key = keyOf({ sourceType, signalType });
    const answer = this.playActionResolves.get(key)?.shift();
    if (!answer) return log.info('no resolve action', key);
    log.info('resolve action', key);
    answer(failure ? { status: 1, errmsg: failure.message } : { status: 0, data: {} });
  }

  _handleErrorSignalHandle(failure: ContainerFailure): void {
    const { sourceType, task, message } = failure;
    log.error('ContainerError', `${sourceType}_${task}_${message}`);
    if (isCocos(sourceType) && (task === Hooks.LOAD || task === Hooks.BOOTSTRAP)) return;
    const notice = { type: Event.AI_CONTAINER_ERROR_CB, data: failure };
    this.mainWindow?.send2RenderProcess(Event.RETURN_DATA, notice, { targetId: this._cacheTargetId });
  }

  private readSignals(path: string): void {
    log.info(`lbp signal file path: ${path}`);
    this.signalStore = SignalStore.read(path, SignalStoreDataMode.interactID);
  }

  private _parseVideoThumbnail(folder: string): void {
    try {
      const config: unknown = JSON.parse(readFileSync(this._getVideoThumbnailDeepPath(folder), 'utf8'));
      this._videoThumbnailConf = { prefix: addressOf(folder + sep), config };
      log.info('jsonParse', this._videoThumbnailConf.prefix);
    } catch (error) {
      log.error('_parseVideoThumbnail error', errorJson(error));
    }
  }

  private _getVideoThumbnailDeepPath(folder: string): string {
    const path = join(folder, 'map.txt');
    log.info('deepMapTxtPath', path);
    return path;
  }

  private _bindEvent(mainWindow: MainWindow): void {
    const afterSignal = (consumed: Consumed): void => this._handleAfterSignalHandle(consumed);
    const afterError = (failure: ContainerFailure): void => this._handleErrorSignalHandle(failure);
    this.setup.on('signalHandled', afterSignal).on('containerError', afterError);
    const stopMessages = mainWindow.onMainMessage((type, data, asker) => this.hear(type, data, asker as PageOfRoom));
    this.stopListening = () => {
      stopMessages();
      this.setup.off('signalHandled', afterSignal).off('containerError', afterError);
    };
  }

  private hear(type: string, request: unknown, asker: PageOfRoom): void {
    const reply = (data: unknown, more = {}): void =>
      this.mainWindow?.send2Page(Event.RETURN_DATA, { type, data, ...more }, asker);
    switch (type) {
      case Event.AI_GET_SIGNALIST:
        return reply(this.signalStore.getAllOriginSignals());
      case Event.AI_GET_ROOM_CONTAINER:
        return reply(sourceManager.getNowRuntimeContainerConf(String(appState._getRoomState().liveRoomId)));
      case Event.AI_GET_VIDEO_THUMBNAIL:
        return reply(this._videoThumbnailConf ?? {});
      case Event.AI_PLAY_ACTION:
        return this._playAction(request as AIAction, (answer) => {
          reply(answer, { key: (request as AIAction).key });
          this._cacheTargetId = asker.sourceID;
        });
    }
  }

  /** Waits until the containers are set up. Only then is it known which container takes a signal. */
  private _playAction(actionData: AIAction, answer: Answer): void {
    this.setup.whenPermanentInitDone(() => {
      try {
        this._handlePlayAction(actionData, answer);
      } catch (error) {
        log.error('_playAction error', actionData, errorJson(error));
        answer({ status: 1, errmsg: (error as Error).message });
      }
    });
  }

  private _handlePlayAction(actionData: AIAction, answer: Answer): void {
    const isSend = actionData.action === IAISignalAction.SEND;
    const action = isSend ? this.resolveSend(actionData) : this.resolveClose(actionData);
    log.info(isSend ? 'play action: send' : 'play action: close', actionData, action.closeSignal);
    const target = isSend ? action : this.facade._queryContainerInfo(action.closeSignal);
    if (!target) throw new Error(`${action.name} has no signal that closes it`);
    const key = keyOf(target);
    this.playActionResolves.set(key, [...(this.playActionResolves.get(key) ?? []), answer]);
    this.facade._handleAIAction(actionData, action);
    this.dispatchCache.push(action);
  }

  private resolveSend({ data }: AIAction): ResolvedAction {
    const signal = this.signalStore.getSignalByInteractID(data?.interactId);
    if (!signal) throw new Error(`the lesson has no interaction ${String(data?.interactId)}`);
    const info = this.facade._queryContainerInfo(signal);
    if (!info) throw new Error(`no container takes signal ${signal.sig_no}`);
    // The stored signal is changed, so that these fields are sent again when the signal is repeated.
    signal.data = { ...dataOf(signal), ...data?.extData };
    return { ...info, signal, closeSignal: {} };
  }

  private resolveClose({ action, data }: AIAction): ResolvedAction {
    if (action !== IAISignalAction.CLOSE) throw new Error(`no such action: ${String(action)}`);
    const last = this.dispatchCache.at(-1);
    if (!last) throw new Error('no interaction has been sent');
    return { ...last, closeSignal: { sig_no: last.closeSignalNo, data: { ...data?.extData }, sig_v: 2, sig_ss: 0 } };
  }
}
