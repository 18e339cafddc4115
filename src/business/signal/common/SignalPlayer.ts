import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import type { PageOfRoom } from '@/common/application/windows/room/RoomMessages';
import { SignalPlayerIpcEvent } from '@/enum/signal';
import { SignalManagerLog as log } from '@/logger';
import type { SignalRecord, SignalSubscriber, TimedSignal } from '../types';

/** Hands on each signal when the media in the room page reaches the signal's time. */
export abstract class SignalPlayer {
  /** The position in milliseconds from which the next update continues. */
  protected ct = 0;
  private readonly subscribers = new Set<SignalSubscriber>();
  private stopListening: (() => void) | undefined;

  constructor(protected readonly mainWindow: MainWindow) {}

  subscribe(subscriber: SignalSubscriber): void {
    this.subscribers.add(subscriber);
  }

  /** @offered */
  unSubscribe(subscriber: SignalSubscriber): void {
    this.subscribers.delete(subscriber);
  }

  seek(time: number): void {
    this.ct = time;
  }

  /** Hands on the signals from the present position up to, but not including, `time`. Then `time` is the position. */
  update(time: number): void {
    const from = this.ct;
    this.ct = time;
    this.handOn(this.between(from, time));
  }

  /** Sends one page all signals that the player has. */
  sendAllSingalToBv(page: PageOfRoom): void {
    this.mainWindow.send2Page(SignalPlayerIpcEvent.RETURN_DATA, this.all(), page);
  }

  stop(): void {
    this.stopListening?.();
    this.subscribers.clear();
    this.ct = 0;
  }

  protected abstract all(): TimedSignal[];

  protected abstract between(from: number, to: number): SignalRecord[];

  /** Gets all messages of the room's pages except those that move the position. */
  protected abstract hear(event: string, data: unknown, sender: PageOfRoom): void;

  protected handOn(signals: SignalRecord[]): void {
    for (const subscriber of this.subscribers) subscriber(signals);
  }

  protected listenToPages(): void {
    this.stopListening?.();
    this.stopListening = this.mainWindow.onMainMessage((event, data, sender) => {
      const isSeek = event === SignalPlayerIpcEvent.SEEK;
      if (!isSeek && event !== SignalPlayerIpcEvent.UPDATE) return this.hear(event, data, sender as PageOfRoom);
      const time = Number(data);
      // With NaN as the position, the next update would find no signals.
      if (Number.isNaN(time)) log.warn(event, 'without a time', data);
      else if (isSeek) this.seek(time);
      else this.update(time);
    });
  }
}
