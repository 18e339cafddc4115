import { v2MonitorManage } from '@/common/monitor';
import type { SOCKET_CHANNEL } from '@/config/businessConfig';
import { SignLogCode } from '@/enum/log';
import { SignalManagerLog as log } from '@/logger';
import { errorJson } from '@/utils/errors';
import type { SignalRecord } from '../types';
import type { SignalPlayer } from './SignalPlayer';

/** A signal for which a consumer has subscribed. Its `sig_no` is always a number. */
export type NumberedSignal = SignalRecord & { sig_no: number };

/** Hands signals on by itself, as the players do. */
type SignalSource = Pick<SignalPlayer, 'subscribe' | 'unSubscribe'>;

type NoticeListener = (text: string) => void;

/** A consumer of signals. It gets the signals whose numbers it has subscribed to. */
export abstract class SignalManager {
  private static listener: NoticeListener[] = [];

  /** The numbers as they were added. A number that was added as text matches no signal. */
  protected signalNoList: unknown[] = [];
  private source: SignalSource | undefined;
  private readonly hearSource = (signals: SignalRecord[]): void => this.handleSignalsWithFilter(signals);

  constructor(readonly label: string) {}

  /** Listens for short notices that the pupil should see. Returns a function that stops listening. */
  static onAction(listener: NoticeListener): () => void {
    SignalManager.listener = [...SignalManager.listener, listener];
    return () => void (SignalManager.listener = SignalManager.listener.filter((other) => other !== listener));
  }

  static notify(text: string): void {
    for (const listener of SignalManager.listener) {
      try {
        listener(text);
      } catch (error) {
        log.error('onAction error', errorJson(error));
      }
    }
  }

  /** Nobody waits for the result, so a consumer that works asynchronously must handle its own failures. */
  abstract handleSignals(signals: NumberedSignal[], channel?: SOCKET_CHANNEL): unknown;

  handleSignalsWithFilter(signals: readonly SignalRecord[], channel?: SOCKET_CHANNEL): void {
    const kept = signals
      .filter((signal) => this.signalNoList.includes(Number(signal.sig_no)))
      .map((signal) => ({ ...signal, sig_no: Number(signal.sig_no) }));
    try {
      for (const signal of kept) v2MonitorManage.signLogUpload(signal, SignLogCode.CenterSign, channel);
    } catch (error) {
      log.error('ro=2 error', errorJson(error));
    }
    this.handleSignals(kept, channel);
  }

  /** Gets signals from this source, no longer from the one before. @offered */
  setSource(source: SignalSource | undefined): void {
    this.source?.unSubscribe(this.hearSource);
    source?.subscribe(this.hearSource);
    this.source = source;
  }

  addSigno(number: unknown): void {
    if (!this.signalNoList.some((known) => Number(known) === Number(number))) this.signalNoList.push(number);
  }

  /** @offered */
  removeSigno(number: unknown): void {
    log.info(`${this.label} removeSigno`, number);
    this.signalNoList = this.signalNoList.filter((known) => known !== number);
  }

  removeAllSigno(): void {
    this.signalNoList = [];
  }
}
