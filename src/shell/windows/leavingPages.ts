import type { Page } from '../pages/page';
import type { ShellDocument } from './shellDocument';

/** Pages that have ended for the client. The frame of each stays until its closing events have run. */
export class LeavingPages {
  private readonly ends = new Set<Promise<void>>();

  add(page: Page, document: ShellDocument | null): void {
    // If the window's document is gone, so is the frame.
    const tell = (name: 'leave' | 'remove'): void => void document?.call(name, page.name).catch(() => {});
    tell('leave');
    const end = page.destroy().finally(() => {
      tell('remove');
      this.ends.delete(end);
    });
    this.ends.add(end);
  }

  allGone = (): Promise<unknown> => Promise.all(this.ends);
}
