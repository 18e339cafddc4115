import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import type { PageOfRoom } from '@/common/application/windows/room/RoomMessages';
import { SignalPlayerIpcEvent } from '@/enum/signal';
import { SignalManagerLog as log } from '@/logger';
import type { SignalRecord, SignalSubscriber } from '../types';

/** Hands signals on as the media of a room page moves. */
export abstract class SignalPlayer {
  /** The position from which the next update goes on, in milliseconds. */
  protected ct = 0;
  private readonly subscribers = new Set<SignalSubscriber>();
  private stopListening: (() => void) | undefined;

  constructor(protected readonly mainWindow: MainWindow) {}

  subscribe(subscriber: SignalSubscriber): void {
    this.subscribers.add(subscriber);
  }

  /** Offered to other modules; the client itself does not call it. */
  unSubscribe(subscriber: SignalSubscriber): void {
    this.subscribers.delete(subscriber);
  }

  seek(time: number): void {
    this.ct = time;
  }

  /** Hands on what lies from the position on and before `time`, which is the position afterwards. */
  update(time: number): void {
    const from = this.ct;
    this.ct = time;
    this.handOn(this.between(from, time));
  }

  stop(): void {
    this.stopListening?.();
    this.subscribers.clear();
    this.ct = 0;
  }

  protected abstract between(from: number, to: number): SignalRecord[];

  /** Every message of the room's pages but those that move the position. */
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
      // As a position it would swallow all signals up to the next update.
      if (Number.isNaN(time)) log.warn(event, 'without a time', data);
      else if (isSeek) this.seek(time);
      else this.update(time);
    });
  }
}
