import type { PageOfRoom } from '@/common/application/windows/room/RoomMessages';
import { SignalPlayerIpcEvent, TrackSignalSourceType } from '@/enum/signal';
import { LocalSignalLog as log } from '@/logger';
import { handleIgnoreSignal, type IgnoreRule, isIgnored } from '../common/ignoreRules';
import { SignalPlayer } from '../common/SignalPlayer';
import type { SignalRecord, TimedSignal } from '../types';
import { SignalStore } from './SignalStore';

/** How much of the file `play` plays at once, and how long it waits between. */
const SLICE_MS = 100;

/** Plays the signal file of a recorded lesson. When the pupil goes back, the same signals are played again. */
export class LocalSignalPlayer extends SignalPlayer {
  private signalStore = new SignalStore();
  private timer: NodeJS.Timeout | undefined;
  private readonly ignoreRules: IgnoreRule[] = [];

  init(filePath: string): void {
    this.signalStore = SignalStore.read(filePath);
    this.listenToPages();
  }

  addIgnoreRule(rules: IgnoreRule | IgnoreRule[]): void {
    this.ignoreRules.push(...[rules].flat());
  }

  /** Plays the file from the present position to its end in its own time, without reports from a page. @offered */
  play(): void {
    clearInterval(this.timer);
    this.timer = setInterval(() => this.step(), SLICE_MS);
  }

  override stop(): void {
    super.stop();
    clearInterval(this.timer);
    this.signalStore.clear();
  }

  protected all(): TimedSignal[] {
    return this.signalStore.getAllSignals().filter(({ data }) => !isIgnored(this.ignoreRules, data));
  }

  protected between(from: number, to: number): SignalRecord[] {
    const found = this.signalStore.getSignalsByTimeRange(from, to);
    // Pages report their position many times a second. Most reports find no signal and must not fill the log.
    if (found.length > 0) log.info('UPDATE: ', from, to, found);
    return handleIgnoreSignal(this.ignoreRules, found);
  }

  protected hear(event: string, _data: unknown, sender: PageOfRoom): void {
    if (event === SignalPlayerIpcEvent.GET_DATA) this.sendAllSingalToBv(sender);
  }

  private step(): void {
    const from = this.ct;
    this.ct += SLICE_MS;
    if (this.ct > this.signalStore.endTime) clearInterval(this.timer);
    const signals = this.between(from, this.ct);
    if (signals.length > 0)
      this.handOn(signals.map((signal) => ({ ...signal, smt: TrackSignalSourceType.LOCAL_SIGNALS })));
  }
}
