import type { Pipe } from '../browser/pipe';

/** A request that takes longer is one that stays open, or one that nobody answers. */
const LONGEST_MS = 1000;

/** What the scripts of each frame have just asked of a server, as far as the browser is told to report requests. */
export class Fetches {
  private readonly open = new Map<string, { frameId: string; ended: Promise<void>; end(): void }>();

  constructor(pipe: Pipe) {
    pipe.on('Network.requestWillBeSent', ({ requestId, type, frameId }) => {
      if (frameId && (type === 'Fetch' || type === 'XHR') && !this.open.has(requestId)) this.add(requestId, frameId);
    });
    pipe.on('Network.loadingFinished', ({ requestId }) => this.open.get(requestId)?.end());
    pipe.on('Network.loadingFailed', ({ requestId }) => this.open.get(requestId)?.end());
  }

  /** Each ends with its answer, or when it has had its time. */
  of(frameId: string): Promise<void>[] {
    return [...this.open.values()].filter((one) => one.frameId === frameId).map(({ ended }) => ended);
  }

  private add(id: string, frameId: string): void {
    let done: () => void;
    const end = (): void => {
      clearTimeout(timer);
      this.open.delete(id);
      done();
    };
    const timer = setTimeout(end, LONGEST_MS).unref();
    this.open.set(id, { frameId, ended: new Promise((resolve) => (done = resolve)), end });
  }
}
