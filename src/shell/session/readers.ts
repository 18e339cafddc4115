import { setTimeout as pause } from 'node:timers/promises';
import type { Pipe } from '../browser/pipe';
import { isEntitled, LOCAL_HOST } from '../inBrowser/protocol';
import type { Targets } from '../targets';

/** How long the news of a document may come after its first request. */
const PATIENCE_MS = 10_000;
const LOOK_EVERY_MS = 4;

/**
 * Who may read local files, and what the school answers the pupil: local documents, the entitled ones, and their
 * workers. Only the browser's word counts; a page can make up its referrer.
 */
export class Readers {
  /** Frames on their way to a reader's address. */
  private readonly arriving = new Set<string>();

  constructor(
    private readonly pipe: Pipe,
    private readonly targets: Targets,
  ) {
    pipe.on('Page.frameNavigated', ({ frame }) => this.arriving.delete(frame.id));
    pipe.on('Page.frameDetached', ({ frameId, reason }) => reason === 'remove' && this.arriving.delete(frameId));
  }

  /** A frame asks for its next document. */
  navigates(frameId: string, url: string): void {
    if (this.isReader(url)) this.arriving.add(frameId);
    else this.arriving.delete(frameId);
  }

  /** A page's own worker asks in the name of its frame; a shared one and a service worker in their own. */
  async mayRead(frameId: string): Promise<boolean> {
    if (this.holdsReader(frameId)) return true;
    const isUnknown = (): boolean => !this.targets.documents.ofFrame(frameId);
    const worker = isUnknown() && (await this.workerOrigin(frameId));
    if (worker) return this.isReader(worker);
    const end = Date.now() + PATIENCE_MS;
    while (!this.holdsReader(frameId)) {
      if (Date.now() > end || !(isUnknown() || this.arriving.has(frameId))) return false;
      await pause(LOOK_EVERY_MS, undefined, { ref: false });
    }
    return true;
  }

  /** Without waiting for news of a frame's document. */
  isKnown(frameId: string): boolean {
    const isNew = this.arriving.has(frameId) && !this.targets.documents.ofFrame(frameId);
    return isNew || this.holdsReader(frameId);
  }

  private isReader(url: string): boolean {
    return isEntitled(url, [LOCAL_HOST]) || this.targets.isEntitled(url);
  }

  /** A blank document has only its origin to show, one in a sandbox only its address. */
  private holdsReader(frameId: string): boolean {
    const { documents } = this.targets;
    const origin = documents.ofFrame(frameId)?.origin ?? documents.lastOrigin(frameId);
    return this.isReader(origin) || this.isReader(documents.urlOf(frameId));
  }

  private async workerOrigin(targetId: string): Promise<string | undefined> {
    // Most frames are no targets.
    const found = await this.pipe.send('Target.getTargetInfo', { targetId }).catch(() => undefined);
    if (!found?.targetInfo.type.endsWith('worker')) return undefined;
    const { url } = found.targetInfo;
    return URL.canParse(url) ? new URL(url).origin : 'null';
  }
}
