import { debugConsole } from './DebugConsole';

/** Holds callbacks back until it is opened, then calls them in order. */
export class ReadyGate {
  private waiting: (() => void)[] | null = [];

  static opened(): ReadyGate {
    const gate = new ReadyGate();
    gate.open();
    return gate;
  }

  ready(callback: () => void): void {
    if (this.waiting) this.waiting.push(callback);
    else callback();
  }

  open(): void {
    const waiting = this.waiting ?? [];
    this.waiting = null;
    for (const callback of waiting) debugConsole.guarded('ready callback error ', callback);
  }

  close(): void {
    this.waiting ??= [];
  }
}
