import { setTimeout as pause } from 'node:timers/promises';
import type { Pipe } from '../browser/pipe';
import { isEntitled, LOCAL_HOST } from '../inBrowser/protocol';
import type { Targets } from '../targets';

/** How long after a document's first request the browser may take to report the document. */
const PATIENCE_MS = 10_000;
const LOOK_EVERY_MS = 4;

/**
 * Decides who may read local files and the school's answers to the pupil: local documents, documents that may speak to
 * the client, and the workers of both. Only what the browser reports counts, since a page can fake its referrer.
 */
export class Readers {
  /** Frames that are navigating to an address whose document may read. */
  private readonly arriving = new Set<string>();

  constructor(
    private readonly pipe: Pipe,
    private readonly targets: Targets,
  ) {
    pipe.on('Page.frameNavigated', ({ frame }) => this.arriving.delete(frame.id));
    pipe.on('Page.frameDetached', ({ frameId, reason }) => reason === 'remove' && this.arriving.delete(frameId));
  }

  /** Called when a frame asks for its next document. */
  navigates(frameId: string, url: string): void {
    if (this.isReader(url)) this.arriving.add(frameId);
    else this.arriving.delete(frameId);
  }

  /**
   * Whether the sender of a request may read. The requests of a page's own worker carry the id of its frame; those of
   * shared workers and service workers carry an id of their own.
   */
  async mayRead(frameId: string): Promise<boolean> {
    if (this.holdsReader(frameId)) return true;
    const isUnknown = (): boolean => !this.targets.documents.ofFrame(frameId);
    const worker = isUnknown() && (await this.workerOrigin(frameId));
    if (worker) return this.isReader(worker);
    const end = performance.now() + PATIENCE_MS;
    while (!this.holdsReader(frameId)) {
      if (performance.now() > end || !(isUnknown() || this.arriving.has(frameId))) return false;
      await pause(LOOK_EVERY_MS, undefined, { ref: false });
    }
    return true;
  }

  /** Like `mayRead`, but does not wait until the browser has reported the frame's document. */
  isKnown(frameId: string): boolean {
    const isNew = this.arriving.has(frameId) && !this.targets.documents.ofFrame(frameId);
    return isNew || this.holdsReader(frameId);
  }

  private isReader(url: string): boolean {
    return isEntitled(url, [LOCAL_HOST]) || this.targets.isCaller(url);
  }

  /** A blank document can be judged only by its origin, and one in a sandbox only by its address. */
  private holdsReader(frameId: string): boolean {
    const { documents } = this.targets;
    const origin = documents.ofFrame(frameId)?.origin ?? documents.lastOrigin(frameId);
    return this.isReader(origin) || this.isReader(documents.urlOf(frameId));
  }

  private async workerOrigin(targetId: string): Promise<string | undefined> {
    // This fails for most frames, because they are no targets.
    const found = await this.pipe.send('Target.getTargetInfo', { targetId }).catch(() => undefined);
    if (!found?.targetInfo.type.endsWith('worker')) return undefined;
    const { url } = found.targetInfo;
    return URL.canParse(url) ? new URL(url).origin : 'null';
  }
}
