import type { Page } from '../pages/page';
import type { Placement } from './placement';

/** Which page of a window, its own or a view's, is in HTML full screen. */
export class PageFullScreen {
  private page: Page | undefined;

  constructor(private readonly placement: Placement) {}

  /** Notes which page is in full screen now; without a page, that none is. */
  set(page?: Page): void {
    const before = this.page;
    if (page === before) return;
    this.page = page;
    before?.window.shell('endFullScreen', before.name, true);
    if (!page) this.placement.pageLeft();
    else if (!before) this.placement.pageEntered();
    if (!page) void before?.window.repeatSize();
    before?.emit('leave-fullscreen');
    page?.emit('enter-fullscreen');
  }

  left(page: Page): void {
    if (page === this.page) this.set();
  }
}
