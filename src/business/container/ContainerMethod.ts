/*
 * Passes notices about signals to listeners, synchronously and in the order in which they were
 * added. The two signal methods differ only in the status that they hand to `setPeriod`.
 */
import { ContainerPeriod } from '@/enum/baseContainer';
import type { ContainerSignalType } from '@/enum/signal';
import { ContainerMethodLog as log } from '@/logger';
import { messageOf } from '@/utils/errors';

export interface PeriodNotice {
  name: string;
  wantAction: ContainerSignalType;
  status: ContainerPeriod;
  extInfo: object;
}

type Listener = (notice: PeriodNotice) => void;

/** Tells its listeners when a container is about to consume a signal, and when it has done so. */
export class ContainerMethod {
  private listeners: Listener[] = [];

  beforeSignal(name: string, wantAction: ContainerSignalType): void {
    this.setPeriod(name, wantAction, ContainerPeriod.beforeSignal);
  }

  afterSignal(name: string, wantAction: ContainerSignalType): void {
    this.setPeriod(name, wantAction, ContainerPeriod.afterSignal);
  }

  /** Returns a function that stops listening. */
  onAction(listener: Listener): () => void {
    // Adding and removing replace the array, so a listener that does either during a notice leaves
    // the running loop in `setPeriod` on the old list.
    this.listeners = [...this.listeners, listener];
    return () => void (this.listeners = this.listeners.filter((other) => other !== listener));
  }

  setPeriod(name: string, wantAction: ContainerSignalType, status: ContainerPeriod, extInfo: object = {}): void {
    for (const listener of this.listeners) {
      // Caught for each listener, so that one that throws keeps neither the later listeners nor
      // the caller from going on.
      try {
        listener({ name, wantAction, status, extInfo });
      } catch (error) {
        log.error('setPeriod', messageOf(error));
      }
    }
  }
}

export const containerMethod = new ContainerMethod();
export default containerMethod;
