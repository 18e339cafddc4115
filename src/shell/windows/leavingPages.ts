import type { Page } from '../pages/page';
import type { ShellDocument } from './shellDocument';

/** The pages of a window that have ended for the client. The frame of each stays until it has had its say. */
export class LeavingPages {
  private readonly ends = new Set<Promise<void>>();

  add(page: Page, document: ShellDocument | null): void {
    // A document that has gone has taken the frame with it.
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
