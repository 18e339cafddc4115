/*
 * Connects the signal sources of a room to the consumers on `SP_ON_MESSAGE`. A batch from
 * `LCS_ON_MESSAGE` passes through `admit` and is then published at once or given to the channel 6
 * player, whose output is published under `NOTE`; the signal file player publishes under `LOCAL`.
 * The listener bound here hands published signals to `pureSignalManager`, which sends them to the
 * pages registered for their numbers. `_bootstrap` ends a running lecture before it starts the
 * next, and `_stop` empties the filter's memory of seen ids.
 */
import { join } from 'node:path';
import { onPCStageChange } from '@/business/room/stage';
import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import { LCS_EVENT, PC_STAGE_ENUM, SOCKET_CHANNEL, SP_EVENT } from '@/config/businessConfig';
import { sourceNameNoMap } from '@/config/sourceType';
import { SignalSetupLog as log } from '@/logger';
import { errorJson } from '@/utils/errors';
import { eventHub } from '@/utils/events';
import { admit, dropSignalListeners } from './common/admit';
import { PureSignalManager } from './common/PureSignalManager';
import { type SignalFilter, signalFilter, signalsOf } from './common/SignalFilter';
import { LocalSignalPlayer } from './localSignalPlayer/LocalSignalPlayer';
import { SIGNAL_FILE } from './localSignalPlayer/SignalStore';
import { NOTESignalPlayer } from './NOTESignalPlayer';
import type { BatchOptions, RouterConfig, SignalRecord } from './types';

function publish(signals: SignalRecord[], channel: SOCKET_CHANNEL | undefined, immediate = false): void {
  eventHub.emit(SP_EVENT.SP_ON_MESSAGE, signals, channel, immediate);
}

/** Routes the signals of a room from the long connection and the signal file to the pages and containers. */
export class SignalPlayerManager {
  private static instance: SignalPlayerManager | undefined;

  /**
   * Outlives the players: pages register once, and the next lecture must still find their
   * registrations.
   */
  private readonly pureSignalManager = new PureSignalManager();
  private noteSignalPlayer: NOTESignalPlayer | undefined;
  private localSignalPlayer: LocalSignalPlayer | undefined;
  private stopStageListener: (() => void) | undefined;
  private isRunning = false;

  constructor(private readonly filter: SignalFilter = signalFilter) {}

  static getInstance(): SignalPlayerManager {
    return (this.instance ??= new SignalPlayerManager());
  }

  /** Removes all listeners for `SP_ON_MESSAGE`. Whoever wants the room's signals must listen after this call. */
  _bootstrap(config: RouterConfig, mainWindow: MainWindow): void {
    // Stopping comes before `filter._bootstrap`, because `filter._stop` sets `isAI` back to false.
    // `isRunning` is set before the `try`, so `_stop` can still take down a setup that failed
    // halfway.
    this._stop();
    this.isRunning = true;
    this.filter._bootstrap(config);
    try {
      this.pureSignalManager.setMainWindow(mainWindow);
      if (config.enableSocketChannel6) {
        this.noteSignalPlayer = new NOTESignalPlayer(mainWindow);
        this.noteSignalPlayer.subscribe((signals) => publish(signals, SOCKET_CHANNEL.NOTE));
      }
      if (config.enableLocalSignalPlayer && !config.isAI) this.setUpLocalPlayer(config, mainWindow);
      this.bindEvent(config);
    } catch (error) {
      log.error('_bootstrap error', errorJson(error));
    }
  }

  _stop(): void {
    if (!this.isRunning) return;
    this.isRunning = false;
    this.noteSignalPlayer?.stop();
    this.localSignalPlayer?.stop();
    this.pureSignalManager.reset();
    this.stopStageListener?.();
    dropSignalListeners();
    this.filter._stop();
    this.noteSignalPlayer = this.localSignalPlayer = this.stopStageListener = undefined;
  }

  /** Returns whether the room plays the signal file of a recorded lesson. */
  hasLocalPlayer = (): boolean => this.localSignalPlayer !== undefined;

  private setUpLocalPlayer({ sourceConfig, courseConfig }: RouterConfig, mainWindow: MainWindow): void {
    const folder = sourceConfig?.[sourceNameNoMap.LBP_SIGNAL]?.path;
    // The field stays undefined here, so `hasLocalPlayer` returns false and the rest of the setup
    // goes on.
    if (!folder) return log.error('not found lbp path config!!');
    const player = (this.localSignalPlayer = new LocalSignalPlayer(mainWindow));
    player.init(join(folder, SIGNAL_FILE));
    player.addIgnoreRule(this.filter._getREPLAYRulesV2(courseConfig?.signo_filter_blacklist));
    player.subscribe((signals) => publish(signals, SOCKET_CHANNEL.LOCAL));
  }

  private bindEvent(config: RouterConfig): void {
    this.stopStageListener = onPCStageChange((stage) => {
      if (stage === PC_STAGE_ENUM.ENTER_ROOM_READY) this.noteSignalPlayer?.init();
      if (stage === PC_STAGE_ENUM.EXIT_ROOM) this._stop();
    });
    eventHub.on(LCS_EVENT.LCS_ON_MESSAGE, (batch: unknown, options?: BatchOptions) =>
      this.route(config, signalsOf(batch), options),
    );
    eventHub.on(SP_EVENT.SP_ON_MESSAGE, (signals: SignalRecord[], channel: SOCKET_CHANNEL, immediate?: boolean) => {
      // On `NOTE`, new-version signals with `time_produce` 5 and `sig_uid` 1 share the key `5_1`,
      // and the second is dropped. A recovered batch skips this check, so signals with known keys
      // still get through.
      const isPaced = channel === SOCKET_CHANNEL.NOTE && !immediate;
      this.pureSignalManager.handleSignalsWithFilter(isPaced ? this.filter._filterMsgIdV2(signals) : signals, channel);
    });
  }

  private route({ lessonId, liveRoomId }: RouterConfig, batch: SignalRecord[], options: BatchOptions = {}): void {
    if (batch.length === 0) return;
    const { channel, from } = options;
    const immediate = from === 'recovery';
    // The lesson filter compares with `===` and converts only the signal's side, so `'7'` must
    // become 7 here. It converts the room id itself.
    const addressee = { configLessonId: Number(lessonId), configLiveRoomId: liveRoomId };
    const signals = admit(this.filter, addressee, batch, channel);
    // A recovered batch bypasses the player but still loses known message ids. Other channels, and
    // a batch without a channel, need the player: if channel 6 is off, their signals end here.
    if (channel === SOCKET_CHANNEL.NORMAL || immediate) publish(this.filter._filterMsgId(signals), channel, immediate);
    else this.noteSignalPlayer?.handleSignals(signals);
  }
}

export const signalPlayerManager = SignalPlayerManager.getInstance();
