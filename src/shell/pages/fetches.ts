import type { Pipe } from '../browser/pipe';

/** A request that takes longer is meant to stay open, or nobody answers it. */
const LONGEST_MS = 1000;

/** The open requests that the scripts of each frame have made to servers, as far as the browser reports requests. */
export class Fetches {
  private readonly open = new Map<string, { frameId: string; ended: Promise<void>; end(): void }>();

  constructor(pipe: Pipe) {
    pipe.on('Network.requestWillBeSent', ({ requestId, type, frameId }) => {
      if (frameId && (type === 'Fetch' || type === 'XHR') && !this.open.has(requestId)) this.add(requestId, frameId);
    });
    pipe.on('Network.loadingFinished', ({ requestId }) => this.open.get(requestId)?.end());
    pipe.on('Network.loadingFailed', ({ requestId }) => this.open.get(requestId)?.end());
  }

  /** Returns a promise for each open request of the frame. It resolves with the answer, or when the time is over. */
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
