import type { Page } from '../pages/page';
import type { Window } from './window';

const ASK_EVERY_MS = 2000;
/** Rounds are counted instead of time, because the time in which the machine has slept does not count. */
const MOST_ROUNDS = 4;

interface Question {
  /** The number of rounds for which the page has not answered. */
  rounds: number;
}

/**
 * The browser does not report hanging pages while it is driven from outside. So the visible pages are asked for a sign
 * of life. No timer runs while there are none.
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
    // A page that waits for the person's answer, or that is paused in the developer tools, does not hang.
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
    // An error counts as an answer: it comes from a page that is changing its document.
    page.evaluate('0').then(answered, answered);
  }
}

function tell(page: Page, event: 'unresponsive' | 'responsive'): void {
  page.emit(event);
  if (page === page.window.page) page.window.emit(event);
}
