import { LCS_EVENT } from '@/config/businessConfig';
import { isDev } from '@/config/devMode';
import { GoClassRoomLog, SocketInitLog, SocketUpLog as log } from '@/logger';
import { eventHub } from '@/utils/events';
import { EV2AppInit } from '../room/baseRoomController/EV2AppInit';
import { signalFilter } from '../signal/common/SignalFilter';
import type { SocketCallbacks, SocketParameters } from './declare';
import { LongLiveSocket } from './LongLiveSocket';
import { qualityCheckOf, roomParameters, type SocketConfig } from './roomParameters';
import { ISocketActionEnum, type SocketMarkPoint, socketMarkPoint } from './socketMarkPoint';
import { realSurroundings } from './surroundings';
import { Timer } from './timers';

/** The pause between the end of a client and the start of the next one. */
const PAUSE = 1000;

type QualityLog = Pick<SocketMarkPoint, 'init' | 'updateLCSStatus' | 'handleSignal' | 'markConnect' | 'markExitROOM'>;

/** Owns the long connection of the present room. The room's lecture starts and stops it. */
export class SocketManager {
  private static instance: SocketManager | undefined;

  private lcsClient?: LongLiveSocket;
  private _config: SocketConfig = {};
  private readonly pause: Timer;
  /** Remembers a start that is asked for during the pause, and is carried out after it. */
  private isStarted = false;

  constructor(
    private readonly world = realSurroundings,
    private readonly quality: QualityLog = socketMarkPoint,
    private readonly filter = signalFilter,
  ) {
    this.pause = new Timer(world.clock);
  }

  static getInstance(): SocketManager {
    return (this.instance ??= new SocketManager());
  }

  /**
   * Prepares the client. Must run before the signal router's bootstrap, because it also stops the connection of older
   * room pages, and that removes all listeners for signals.
   */
  _bootstrap(config: SocketConfig): void {
    SocketInitLog.info('_bootstrap', config);
    this._config = config;
    const qualityCheck = qualityCheckOf(config);
    if (qualityCheck) return log.info('质检模式，不创建长连接', qualityCheck);
    EV2AppInit.realTimeClientSetup(true);
    const parameters = roomParameters(config);
    log.info('_getMergeConfig', parameters);
    if (!this.lcsClient && !this.pause.isArmed) return this.prepare(parameters);
    this._stop();
    this.pause.once(PAUSE, () => {
      this.prepare(parameters);
      if (this.isStarted) this._start();
    });
  }

  _start(): void {
    GoClassRoomLog.info('SocketManager._start');
    this.isStarted = true;
    this.lcsClient?.connect();
    if (!this._config.isAI) this.lcsClient?.startRecoverLogic();
  }

  _stop(): void {
    this.isStarted = false;
    this.pause.cancel();
    this.lcsClient?.disconnect();
    this.lcsClient?.exitRoom();
    this.lcsClient = undefined;
    // The quality log also runs for a room whose client could not be made.
    this.quality.markExitROOM();
  }

  private prepare(parameters: SocketParameters): void {
    try {
      this.lcsClient = new LongLiveSocket({ ...parameters, ...this.callbacks(parameters) }, this.world);
    } catch (error) {
      log.error('createClient error:', error);
    }
    if (parameters.enableChannel6 || isDev) this.quality.init();
  }

  private callbacks({ enableChannel6 }: SocketParameters): SocketCallbacks {
    const { quality } = this;
    const down = (...line: unknown[]): void => {
      log.info(...line);
      quality.updateLCSStatus(false);
      if (enableChannel6) quality.markConnect({ action: ISocketActionEnum.SOCKET_FAILED });
    };
    return {
      onMsg: (records, options) => {
        eventHub.emit(LCS_EVENT.LCS_ON_MESSAGE, this.filter._LCSDataFilter(records, options), options);
      },
      onSignalReceived(records, options) {
        quality.updateLCSStatus(true);
        if (enableChannel6 && records.length > 0) quality.handleSignal(records, options);
      },
      onConnectSuccess: () => {
        const context = this.lcsClient?.context;
        log.info('onConnectSuccess', context);
        quality.updateLCSStatus(true);
        const times = { st: context?.connectTime, et: context?.connectSuccessTime };
        if (enableChannel6) quality.markConnect({ action: ISocketActionEnum.SOCKET_SUCCESS, ...times });
      },
      onConnectFail: (state) => down('onConnectFail', state),
      onConnectClose: () => down('onConnectClose'),
      onError: () => down('onError'),
    };
  }
}

export const socketManager = SocketManager.getInstance();
