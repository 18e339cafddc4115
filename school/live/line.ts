// The line from the service to one pupil, and the faults that tests can give it.
import type { Clock, Endpoint, Signal, Wire } from './types';

/** "swap" sends the next frame first. */
export type Fault = 'drop' | 'repeat' | 'swap' | 'cut' | { delayMs: number };

export interface Faults {
  /** Called for every frame that goes to a pupil. */
  frame?: (text: string) => Fault | undefined;
  /** Whether an HTTP request is left without an answer. */
  request?: (endpoint: Endpoint) => boolean;
  /** How many of the next sockets are refused. */
  refusals: number;
  /** The host of a data centre that is down. It refuses sockets, and leaves requests without an answer. */
  deadHost?: string;
  /** Somebody in the pupil's network answers at the plain port in place of the service, and sends this signal. */
  neighbour?: Signal;
}

export class Line {
  private overtaken?: string;
  private readonly delayed = new Set<() => void>();

  constructor(
    private readonly wire: Wire,
    private readonly faults: Faults,
    private readonly clock: Clock,
  ) {}

  send(text: string): void {
    const fault = this.faults.frame?.(text);
    const { overtaken } = this;
    this.overtaken = fault === 'swap' ? text : undefined;
    if (!fault || fault === 'repeat') this.wire.send(text);
    if (fault === 'repeat') this.wire.send(text);
    if (overtaken !== undefined) this.wire.send(overtaken);
    if (typeof fault === 'object') this.delay(text, fault.delayMs);
    if (fault === 'cut') this.cut();
  }

  cut(): void {
    this.wire.cut();
  }

  /** Frames that are still delayed are lost. */
  closed(): void {
    for (const cancel of this.delayed) cancel();
  }

  private delay(text: string, ms: number): void {
    const cancel = this.clock.after(ms, () => {
      this.delayed.delete(cancel);
      this.wire.send(text);
    });
    this.delayed.add(cancel);
  }
}
