import type { Pipe } from '../browser/pipe';
import { complain } from '../faults';

/** The browser's developer tools for one page. */
export class PageTools {
  /** The target of the tools, or nothing if the browser could not show them. */
  private opened: Promise<string | void> | undefined;

  constructor(private readonly pipe: Pipe) {}

  isOpen = (): boolean => this.opened !== undefined;

  open(inspected: Promise<string>): void {
    if (this.opened) return;
    const opened = inspected
      .then((targetId) => this.pipe.send('Target.openDevTools', { targetId }))
      .then(({ targetId }) => {
        // The person may close the tools as well.
        const off = this.pipe.on('Target.targetDestroyed', (gone) => {
          if (gone.targetId !== targetId) return;
          off();
          if (this.opened === opened) this.opened = undefined;
        });
        return targetId;
      })
      .catch((error: unknown) => complain('developer tools', error));
    this.opened = opened;
  }

  close(): void {
    void this.opened?.then((targetId) => targetId && this.pipe.tell('Target.closeTarget', { targetId }));
    this.opened = undefined;
  }
}
