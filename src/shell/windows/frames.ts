import type { Pipe } from '../browser/pipe';
import { blankFor, LOCAL_BLANK } from '../inBrowser/protocol';
import type { Page } from '../pages/page';
import type { Hosts } from '../rights';
import { NOTHING_KEPT } from '../session/notices';
import type { Targets } from '../targets';
import type { Rect } from '../types';
import type { ShellDocument } from './shellDocument';

/** All pages share their cookies and their page storage, which the browser keeps on disk under this name. */
const PARTITION = 'persist:client';

/** A frame on a blank page that waits for a page. */
export interface SpareFrame {
  name: string;
  blank: string;
  targetId?: string;
  /** Resolves with the target's id when the browser has made the frame. Fails if the frame's process ends before. */
  made: Promise<string>;
}

let lastSpare = 0;

const hostsOf = ({ hosts, serviceHosts }: Hosts): Hosts => ({ hosts, serviceHosts });

/** Makes frames for pages. Each needs a new process, and a page waits for that longer than for anything else. */
export class Frames {
  /** Frames that wait for a page. One whose process ends is taken out. */
  private readonly spares = new Set<SpareFrame>();
  /** Frames that are being made ahead. */
  private readonly unmade = new Set<Promise<unknown>>();

  constructor(
    private readonly pipe: Pipe,
    private readonly targets: Pick<Targets, 'find'>,
  ) {
    const lost = ({ targetId }: { targetId: string }): void => {
      for (const spare of this.spares) if (spare.targetId === targetId) this.spares.delete(spare);
    };
    pipe.on('Target.targetDestroyed', lost);
    pipe.on('Target.targetCrashed', lost);
  }

  /** Makes the frame of a page and resolves with its target's id. `bounds` is null for a window's own page. */
  async add(document: ShellDocument, page: Page, bounds: Rect | null): Promise<string> {
    return this.make(document, page.blank(), page.name, bounds, bounds === null, hostsOf(page));
  }

  /** Makes a frame ahead and out of sight. A local page will keep the frame's process. */
  prepare(document: ShellDocument): SpareFrame {
    const name = `page-ahead-${++lastSpare}`;
    const made = this.make(document, LOCAL_BLANK, name, null, false, { hosts: [], serviceHosts: [] });
    const frame: SpareFrame = { name, blank: LOCAL_BLANK, made };
    this.spares.add(frame);
    const known = made.then(
      (targetId) => void (frame.targetId = targetId),
      () => void this.spares.delete(frame),
    );
    const settled = Promise.race([known, document.lost]).then(() => void this.unmade.delete(settled));
    this.unmade.add(settled);
    return frame;
  }

  /** The target of a frame that waits for a page, if there is one. */
  ahead = (): string | undefined => [...this.spares].find(({ targetId }) => targetId)?.targetId;

  /** Resolves when no frame is being made ahead any more. Until then no window without a page may close. */
  settled = (): Promise<unknown> => Promise.all(this.unmade);

  /** The next page will be at this address: its process is started now. */
  lead(document: ShellDocument, frame: SpareFrame, address: string): void {
    const blank = blankFor(address);
    if (!this.spares.has(frame) || frame.blank === blank) return;
    frame.blank = blank;
    frame.made = frame.made.then(async (targetId) => {
      // This may fail because a page has got the frame meanwhile. That page loads its address by itself.
      await this.pastWorkers(targetId, () => document.call('lead', frame.name, blank)).catch(() => {});
      return targetId;
    });
  }

  /** Goes past the host's service worker: it may have a page for every address, which would run without the client. */
  private async pastWorkers(targetId: string, navigate: () => Promise<void>): Promise<void> {
    const { pipe } = this;
    const { sessionId } = await pipe.send('Target.attachToTarget', { targetId, flatten: true });
    pipe.tell('Network.enable', NOTHING_KEPT, sessionId);
    pipe.tell('Network.setBypassServiceWorker', { bypass: true }, sessionId);
    // The page that gets the frame may use its service worker again.
    await navigate().finally(() => pipe.tell('Target.detachFromTarget', { sessionId }));
  }

  /** Makes the frame of a page in place of the named one, whose process has ended before the page could begin. */
  async replace(document: ShellDocument, name: string, page: Page, bounds: Rect | null): Promise<string> {
    await document.call('remove', name);
    return this.add(document, page, bounds);
  }

  async give(document: ShellDocument, spare: SpareFrame, page: Page, bounds: Rect | null): Promise<string> {
    const { name, made } = spare;
    if (!this.spares.delete(spare)) return this.replace(document, name, page, bounds);
    await document.call('give', name, page.name, bounds, bounds === null, hostsOf(page));
    return made;
  }

  private async make(
    document: ShellDocument,
    blank: string,
    name: string,
    bounds: Rect | null,
    isVisible: boolean,
    hosts: Hosts,
  ): Promise<string> {
    await document.call('add', name, PARTITION, bounds, isVisible, hosts, blank);
    return this.targets.find(name);
  }
}
