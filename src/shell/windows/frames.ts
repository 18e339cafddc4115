import type { Pipe } from '../browser/pipe';
import { blankFor, LOCAL_BLANK } from '../inBrowser/protocol';
import type { Page } from '../pages/page';
import { NOTHING_KEPT } from '../session/notices';
import type { Targets } from '../targets';
import type { Rect } from '../types';
import type { ShellDocument } from './shellDocument';

/** Cookies and page storage of all pages lie together and outlive the process. */
const PARTITION = 'persist:client';

/** A frame on a blank page that waits for the next window's own page. */
export interface SpareFrame {
  name: string;
  blank: string;
  targetId?: string;
  /** Ends with the target's id when the browser has made the frame. */
  made: Promise<string>;
}

let lastSpare = 0;

/** Makes the frames of pages in the documents of windows. Each costs a process, for which a page waits longest of all. */
export class Frames {
  constructor(
    private readonly pipe: Pipe,
    private readonly targets: Pick<Targets, 'find'>,
  ) {}

  /** Ends with the target's id when the frame is there. `bounds` are those of a view. */
  async add(document: ShellDocument, { name, hosts, blank }: Page, bounds: Rect | null): Promise<string> {
    return this.make(document, this.targets.find(name), blank, name, bounds, bounds === null, hosts);
  }

  /** For a document that no window has. A local page keeps the frame's process. */
  prepare(document: ShellDocument): SpareFrame {
    const name = `page-ahead-${++lastSpare}`;
    const target = this.targets.find(name);
    const made = this.make(document, target, LOCAL_BLANK, name, null, false, []);
    const frame: SpareFrame = { name, blank: LOCAL_BLANK, made };
    // Its process may end before the frame is made.
    void target.then((targetId) => (frame.targetId = targetId));
    return frame;
  }

  /** The page will be at this address after all: its process begins already. */
  lead(document: ShellDocument, frame: SpareFrame, address: string): void {
    const blank = blankFor(address);
    if (frame.blank === blank) return;
    frame.blank = blank;
    frame.made = frame.made.then(async (targetId) => {
      // A page that has the frame by now goes there by itself.
      await this.pastWorkers(targetId, () => document.call('lead', frame.name, blank)).catch(() => {});
      return targetId;
    });
  }

  /** A service worker of that host may have a page of its own for every address. It would run without the client. */
  private async pastWorkers(targetId: string, navigate: () => Promise<void>): Promise<void> {
    const { pipe } = this;
    const { sessionId } = await pipe.send('Target.attachToTarget', { targetId, flatten: true });
    pipe.tell('Network.enable', NOTHING_KEPT, sessionId);
    pipe.tell('Network.setBypassServiceWorker', { bypass: true }, sessionId);
    // The page itself may have its worker again.
    await navigate().finally(() => pipe.tell('Target.detachFromTarget', { sessionId }));
  }

  async give(document: ShellDocument, { name, made }: SpareFrame, page: Page): Promise<string> {
    await document.call('give', name, page.name, page.hosts);
    return made;
  }

  private async make(
    document: ShellDocument,
    target: Promise<string>,
    blank: string,
    name: string,
    bounds: Rect | null,
    isVisible: boolean,
    hosts: string[],
  ): Promise<string> {
    await Promise.all([
      document.call('add', name, PARTITION, bounds, isVisible, hosts, blank),
      // It may still be on its way, and its end must not be taken for that of the first load.
      blank !== 'about:blank' && document.call('made', name),
    ]);
    return target;
  }
}
