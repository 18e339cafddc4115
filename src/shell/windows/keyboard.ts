import type { Page } from '../pages/page';

/** Which page of a window has the keys. Only the pages themselves can tell. */
export class Keyboard {
  /** Those that have had them, the latest last. */
  private order: Page[] = [];
  /** Pages that the client has given them to, as against those that the person has clicked into. */
  private readonly given = new WeakSet<Page>();

  constructor(private readonly focus: (page?: Page) => void) {}

  isAt(page: Page): void {
    if (!page.isDestroyed()) this.order = [...this.order.filter((other) => other !== page), page];
  }

  give(page: Page): void {
    this.given.add(page);
    this.isAt(page);
    this.focus(page);
  }

  /** The page ends. The person goes on typing where it has interrupted them. */
  leave(page: Page): void {
    this.order = this.order.filter((other) => other !== page);
    if (this.given.has(page)) this.focus(this.order.at(-1));
  }
}
