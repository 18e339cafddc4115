import { SignalPlayerIpcEvent, TrackSignalSourceType } from '@/enum/signal';
import { NoteSignalLog as log } from '@/logger';
import { errorJson } from '@/utils/errors';
import { noteKeyOf } from './common/SignalFilter';
import { SignalPlayer } from './common/SignalPlayer';
import type { SignalRecord, TimedSignal } from './types';

const STEP_MS = 200;
/** The longest time by which a signal may go out before the media reaches it. */
const LOOK_AHEAD_MS = 500;
const JUMP_MS = 5000;

export interface ClockReport {
  /** The position of the media. */
  timeStamp?: number;
  /** When the report was made, by the machine's clock. Reports may arrive in the wrong order; older ones are ignored. */
  createTime?: number;
}

/**
 * Holds each signal of channel 6 until the room's media reaches the time at which the signal was made.
 *
 * This happens to signals that were made in the same millisecond:
 * - While both are held, the later one replaces the earlier, even if they have different senders or numbers.
 * - If a signal has the same time and sender as one that has gone out, it counts as a copy and is left out.
 * - Late signals are not held, and those of one batch all go out. If they have the same sender, too, containers get all
 *   of them, but pages only the first of those with `sig_v` 1 (`_filterMsgIdV2`).
 */
export class NOTESignalPlayer extends SignalPlayer {
  private mediaNowTime = 0;
  private cacheSyncCreateTime = 0;
  /** The signals that have not gone out yet, by their time and in the order of arrival. */
  private readonly held = new Map<number, SignalRecord>();
  private readonly sendCache = new Set<string>();
  private timer: NodeJS.Timeout | undefined;

  /** Begins to hand signals on. Signals that have arrived earlier go out in the first steps. */
  init(): void {
    if (this.timer) return;
    this.listenToPages();
    this.timer = setInterval(() => this.step(), STEP_MS);
    this.step();
  }

  handleSignals(signals: readonly SignalRecord[]): void {
    const due: SignalRecord[] = [];
    for (const signal of signals) {
      const time = Number(signal.time_produce);
      if (Number.isNaN(time)) log.warn('a signal without a time', signal.sig_no, signal.sig_id);
      else if (time < this.mediaNowTime) due.push(signal);
      else this.held.set(time, signal);
    }
    if (due.length === 0) return;
    log.debug('handleOldSignals matchData ', due.length);
    // The clock may have passed held signals since the last step. They must go out before these late ones.
    this.release([...this.take(-Infinity, this.mediaNowTime), ...due]);
  }

  syncTimeStamp({ timeStamp, createTime }: ClockReport): void {
    const time = Number(timeStamp);
    if (Number.isNaN(time)) return log.warn('syncMediaTimeStamp without a time', timeStamp);
    const age = this.cacheSyncCreateTime - Number(createTime);
    // A report that seems much older is a new one: somebody has set the clock back. Without it, all signals would wait
    // until the clock has caught up.
    if (Number.isNaN(age) || (age > 0 && age <= JUMP_MS)) return log.info('存在一个旧的同步时间调用', createTime);
    this.cacheSyncCreateTime = Number(createTime);
    if (Math.abs(time - this.mediaNowTime) > JUMP_MS) log.info('当前时间突然增大', this.mediaNowTime, time);
    this.mediaNowTime = time;
  }

  override stop(): void {
    super.stop();
    clearInterval(this.timer);
    this.held.clear();
    this.sendCache.clear();
  }

  /** Only notes the end of the lesson. @offered */
  end(): void {
    log.info('end!!!!');
  }

  /** The signals that are still held. */
  protected all(): TimedSignal[] {
    return [...this.held].map(([startTime, data]) => ({ startTime, data }));
  }

  protected between(from: number, to: number): SignalRecord[] {
    return this.handleDuplicate(this.take(from, to));
  }

  protected hear(event: string, data: unknown): void {
    if (event === SignalPlayerIpcEvent.SYNC_MEDIA_TIMESTAMP) this.syncTimeStamp(data as ClockReport);
  }

  private step(): void {
    this.ct = this.mediaNowTime;
    try {
      this.release(this.take(-Infinity, this.mediaNowTime + LOOK_AHEAD_MS));
    } catch (error) {
      log.error('step error', errorJson(error));
    }
  }

  private take(from: number, to: number): SignalRecord[] {
    const found = [...this.held].filter(([time]) => from <= time && time < to);
    for (const [time] of found) this.held.delete(time);
    if (found.length > 0) log.info(`移除已消费信令: ${found.map(([time]) => time).join()}`);
    return found.map(([, signal]) => signal);
  }

  private release(signals: SignalRecord[]): void {
    for (const signal of signals) {
      signal.smt = TrackSignalSourceType.LOCAL_SIGNALS;
      signal.sig_no = Number(signal.sig_no);
    }
    const fresh = this.handleDuplicate(signals);
    if (fresh.length > 0) this.handOn(fresh);
  }

  /** Leaves out signals that have gone out before, but does not compare the signals of one batch with each other. */
  private handleDuplicate(signals: SignalRecord[]): SignalRecord[] {
    const fresh = signals.filter((signal) => signal.data !== '' && !this.sendCache.has(noteKeyOf(signal)));
    for (const signal of fresh) this.sendCache.add(noteKeyOf(signal));
    return fresh;
  }
}
