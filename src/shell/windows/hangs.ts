import type { Page } from '../pages/page';
import type { Window } from './window';

const ASK_EVERY_MS = 2000;
/** Rounds are counted, not the time: a machine that has slept has not waited. */
const MOST_ROUNDS = 4;

interface Question {
  /** For so many rounds the page has not answered. */
  rounds: number;
}

/**
 * The browser tells of no hanging page while it is driven from outside, so the pages in sight are asked for a sign of
 * life. While none is in sight nothing runs here.
 */
export class HangWatch {
  private timer: NodeJS.Timeout | undefined;
  private readonly open = new Map<Page, Question>();

  constructor(private readonly windows: () => Window[]) {}

  /** A window has come into sight. */
  begin(): void {
    this.timer ??= setInterval(() => this.ask(), ASK_EVERY_MS).unref();
  }

  private ask(): void {
    const seen = this.windows().filter((window) => window.isInSight());
    const pages = seen.flatMap((window) => [window.page, ...window.views().map(({ page }) => page as Page)]);
    // One that waits for a person's answer, or stands still in the developer tools, does not hang.
    const awake = pages.filter((page) => page.isUsable() && !page.isAsking && !page.toolsOpen());
    for (const page of this.open.keys()) if (!awake.includes(page)) this.open.delete(page);
    for (const page of awake) this.look(page);
    if (seen.length > 0) return;
    clearInterval(this.timer);
    this.timer = undefined;
  }

  private look(page: Page): void {
    const present = this.open.get(page);
    if (present) {
      if (++present.rounds === MOST_ROUNDS) tell(page, 'unresponsive');
      return;
    }
    const question: Question = { rounds: 0 };
    this.open.set(page, question);
    const answered = (): void => {
      if (this.open.get(page) !== question) return;
      this.open.delete(page);
      if (question.rounds >= MOST_ROUNDS) tell(page, 'responsive');
    };
    // A refusal comes from a page that is changing its document.
    page.evaluate('0').then(answered, answered);
  }
}

function tell(page: Page, event: 'unresponsive' | 'responsive'): void {
  page.emit(event);
  if (page === page.window.page) page.window.emit(event);
}
