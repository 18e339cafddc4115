import { setTimeout as pause } from 'node:timers/promises';
import type { Pipe } from '../browser/pipe';

const AGAIN_MS = 500;

/** What opens at the same moment, such as a class, comes first. No display goes dark as soon as this. */
const LATER_MS = 1000;

/** What the documents do, by their names. What one of them has to tell, it puts at the end of its address. */
export const hiddenScripts = {
  awake: `navigator.wakeLock.request('screen');`,
  lock: `const detector = new IdleDetector();
    detector.addEventListener('change', () => location.replace('#' + detector.screenState));
    detector.start();`,
};

/**
 * A document that is in no window. The browser takes it for visible all the same, so it works on while the windows are
 * minimised, or come and go.
 */
export class HiddenDocument {
  private isWanted = false;
  private later?: NodeJS.Timeout;
  private targetId?: string;
  /** Documents are opened and closed one after the other. */
  private work: Promise<void> = Promise.resolve();

  constructor(
    private readonly pipe: Pipe,
    private readonly name: keyof typeof hiddenScripts,
    /** The origin of the client's own documents, which comes as soon as they have their permissions. */
    private readonly origin: () => Promise<string>,
    hear: (what: string) => void = () => {},
  ) {
    pipe.on('Target.targetInfoChanged', ({ targetInfo: { targetId, url } }) => {
      if (targetId === this.targetId) hear(new URL(url).hash.slice(1));
    });
    // Where memory is short, the system may end its process.
    pipe.on('Target.targetCrashed', ({ targetId }) => {
      if (targetId !== this.targetId) return;
      pipe.tell('Target.closeTarget', { targetId });
      this.targetId = undefined;
      this.change();
    });
  }

  want(isWanted: boolean): void {
    this.isWanted = isWanted;
    clearTimeout(this.later);
    if (isWanted) this.later = setTimeout(() => this.change(), LATER_MS).unref();
    else this.change();
  }

  private change(): void {
    // Without the browser nothing is left to do.
    this.work = this.work.then(() => (this.isWanted ? this.open() : this.close())).catch(() => {});
  }

  private async open(): Promise<void> {
    const url = `${await this.origin()}/${this.name}`;
    while (this.isWanted && !this.targetId && !this.pipe.closed) {
      const made = await this.pipe.send('Target.createTarget', { url, hidden: true }).catch(() => undefined);
      this.targetId = made?.targetId;
      // The browser refuses until it has opened its first window.
      if (!made) await pause(AGAIN_MS, undefined, { ref: false });
    }
  }

  private close(): void {
    if (this.targetId) this.pipe.tell('Target.closeTarget', { targetId: this.targetId });
    this.targetId = undefined;
  }
}
