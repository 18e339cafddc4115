import type { OverlayParams } from './types';

/** Enough to read a name and a few words. The last praise stays longer. */
const SHORT_MS = 3000;
/** If the whole class is praised at once, it must not take minutes. */
const MOST_WAITING = 8;
/** Longer than a praise lasts. If its view is destroyed from outside, nothing reports its end. */
const OVER_AFTER_MS = 15_000;

/** Shows the praises of a page one after another, in the order in which they have come. */
export class Praises {
  private readonly waiting: { praise: OverlayParams; settle: (opened?: Promise<void>) => void }[] = [];
  /** Set while a praise is shown. */
  private shown?: ReturnType<typeof setTimeout>;

  /** `show` opens a praise, and calls `ended` when it has closed. */
  constructor(private readonly show: (praise: OverlayParams, ended: () => void) => Promise<void>) {}

  /** Resolves when the praise has opened, or when it is clear that it will not be shown. */
  add(praise: OverlayParams): Promise<void> {
    return new Promise((settle) => {
      this.waiting.push({ praise, settle });
      if (this.waiting.length > MOST_WAITING) this.dropOldest();
      if (!this.shown) this.next();
    });
  }

  /** Drops all praises that wait. */
  clear(): void {
    for (const { settle } of this.waiting.splice(0)) settle();
    this.next();
  }

  /** Praises of other pupils go first: nobody should miss their own. */
  private dropOldest(): void {
    const ofOther = this.waiting.findIndex(({ praise }) => praise.isSelf === false);
    const [{ settle }] = this.waiting.splice(Math.max(0, ofOther), 1);
    settle();
  }

  private next(): void {
    clearTimeout(this.shown);
    this.shown = undefined;
    const next = this.waiting.shift();
    if (!next) return;
    const shown = (this.shown = setTimeout(() => this.next(), OVER_AFTER_MS));
    const ended = (): void => {
      if (this.shown === shown) this.next();
    };
    const showMs = this.waiting.length > 0 ? SHORT_MS : undefined;
    next.settle(this.show(Object.assign(next.praise, { showMs }), ended));
  }
}
