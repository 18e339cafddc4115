import type { Page } from '../pages/page';

/** Knows which page of a window has the keyboard. Only the pages themselves can tell. */
export class Keyboard {
  /** The visible pages that have had the keyboard, the latest one last. */
  private order: Page[] = [];

  constructor(private readonly focus: (page?: Page) => void) {}

  isAt(page: Page): void {
    if (!page.isDestroyed()) this.order = [...this.without(page), page];
  }

  give(page: Page): void {
    this.isAt(page);
    this.focus(page);
  }

  /** Called when a dialog box of the host has closed. */
  giveBack(): void {
    this.focus(this.order.at(-1));
  }

  /** Called when a page ends or is hidden. The keyboard returns to the page that had it before. */
  leave(page: Page): void {
    const hadKeys = this.order.at(-1) === page;
    this.order = this.without(page);
    if (hadKeys) this.focus(this.order.at(-1));
  }

  private without = (page: Page): Page[] => this.order.filter((other) => other !== page);
}
