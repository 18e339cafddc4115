import type { Page } from '../pages/page';

/** Which page of a window has the keys. Only the pages themselves can tell. */
export class Keyboard {
  /** Those in sight that have had them, the latest last. */
  private order: Page[] = [];

  constructor(private readonly focus: (page?: Page) => void) {}

  isAt(page: Page): void {
    if (!page.isDestroyed()) this.order = [...this.without(page), page];
  }

  give(page: Page): void {
    this.isAt(page);
    this.focus(page);
  }

  /** The page ends or is hidden. The person goes on typing where it has interrupted them. */
  leave(page: Page): void {
    const hadKeys = this.order.at(-1) === page;
    this.order = this.without(page);
    if (hadKeys) this.focus(this.order.at(-1));
  }

  private without = (page: Page): Page[] => this.order.filter((other) => other !== page);
}
