import { readFileSync, writeFileSync } from 'node:fs';
import { isEqual, isMatch } from 'lodash-es';

/** What a browser says about itself, such as "Google Chrome" and "156.0.8078.73". */
export interface Facts {
  name: string;
  version: string;
  /** Whether it is Ubuntu's Chromium, a snap, which may only write where other programs seldom do. */
  isSnap: boolean;
}

export interface FoundBrowser extends Facts {
  path: string;
}

export interface StampedBrowser extends FoundBrowser {
  /** Changes with the browser. */
  stamp: string;
}

interface Note extends StampedBrowser {
  /** Paths of browsers that have refused the client, though it knew of no policy against that, or did not start. */
  refusing?: string[];
  /** Whether the last start of this browser has failed. */
  hasFailed?: boolean;
}

/** How a start of the browser has ended. "refuses" is certain, but "fails" may have any reason, such as a busy machine. */
type Verdict = 'works' | 'fails' | 'refuses';

/** The file with the browser of the last start, and with those that do not work. Without a file, nothing is known. */
export class LastBrowser {
  private note?: Note;

  constructor(private readonly file = '') {
    try {
      this.note = JSON.parse(readFileSync(file, 'utf8')) as Note;
    } catch {
      // This is the first start, or the file is damaged.
    }
  }

  get browser(): StampedBrowser | undefined {
    return this.note;
  }

  get refusing(): readonly string[] {
    return this.note?.refusing ?? [];
  }

  /** Notes the browser of this start. */
  replace(found: StampedBrowser): void {
    if (this.note && isMatch(this.note, found)) return;
    this.keep({ ...found, refusing: this.note?.refusing });
  }

  /**
   * Notes how this start has ended. After a refusal, or a second failure in a row, the next start prefers any other
   * browser.
   */
  judge(verdict: Verdict): void {
    if (!this.note) return;
    const { path, refusing = [], hasFailed = false } = this.note;
    const isOut = verdict === 'refuses' || (verdict === 'fails' && (hasFailed || refusing.includes(path)));
    const others = refusing.filter((one) => one !== path);
    const judged = { refusing: isOut ? [...others, path] : others, hasFailed: verdict === 'fails' };
    if (!isEqual(judged, { refusing, hasFailed })) this.keep({ ...this.note, ...judged });
  }

  private keep(note: Note): void {
    this.note = note;
    if (!this.file) return;
    try {
      writeFileSync(this.file, JSON.stringify(note));
    } catch {
      // On a full disk the next start asks again.
    }
  }
}
