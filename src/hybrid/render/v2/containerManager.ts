import { type CloseType, ContainerManagerIpcEvent } from '@/enum/baseContainer';
import { TargetType } from '@/enum/ipc';
import { firstKey } from '../wholePage';
import type { IpcFunc } from './IpcFunc';

interface CloseAnswer {
  cbKey: number;
  errstr: string;
  data: unknown;
}

/** Lets a page of the room have a container reset or destroyed. */
export class BvContainerManager {
  private nextKey = firstKey;
  private readonly waiting = new Map<number, (answer: CloseAnswer) => void>();

  constructor(private readonly bus: Pick<IpcFunc, 'emit' | 'on'>) {
    bus.on(ContainerManagerIpcEvent.RETURN, (answer) => this.hear(answer as CloseAnswer));
  }

  /** Rejects with a text. */
  close = (options: { name: string; type: CloseType }): Promise<unknown> =>
    new Promise((resolve, reject) => {
      const cbKey = this.nextKey++;
      // eslint-disable-next-line @typescript-eslint/prefer-promise-reject-errors -- pages expect the text itself
      this.waiting.set(cbKey, ({ errstr, data }) => (errstr ? reject(errstr) : resolve(data)));
      this.bus.emit(
        ContainerManagerIpcEvent.ENSURE_CLOSE,
        // The client refuses anything but a record without an answer.
        { cbKey, data: { ...options } },
        { targetType: TargetType.MAINPROCESS },
      );
    });

  private hear(answer: CloseAnswer): void {
    const settle = this.waiting.get(answer.cbKey);
    if (!settle) return console.warn('未找到对应回调handler');
    this.waiting.delete(answer.cbKey);
    settle(answer);
  }
}
