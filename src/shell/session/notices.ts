import type { Protocol } from 'devtools-protocol';
import type { Notice, Pipe } from '../browser/pipe';
import type { Emitter } from '../events';
import type { Targets } from '../targets';
import type { RequestNotice, SessionEvents } from '../types';

interface Sent extends RequestNotice {
  status: number;
  fromCache: boolean;
}

/** Bodies are nobody's business here; the browser would keep them otherwise. */
export const NOTHING_KEPT = { maxTotalBufferSize: 0, maxResourceBufferSize: 0, maxPostDataSize: 1 };

/** Requests whose end the browser never tells: those of pages that went meanwhile. */
const MOST_OPEN = 10_000;

/**
 * What becomes of the pages' requests. The browser tells it page by page and at a price, so it is asked only once
 * somebody listens.
 */
export class Notices {
  private readonly open = new Map<string, Sent>();
  isWanted = false;

  constructor(
    private readonly pipe: Pipe,
    private readonly targets: Targets,
    private readonly events: Emitter<SessionEvents>,
    /** The browser has refused a server's certificate. */
    private readonly certificateRefused: (session: string, url: string, error: string) => void,
  ) {}

  begin(): void {
    if (this.isWanted) return;
    this.isWanted = true;
    this.targets.everywhere((session) => this.pipe.send('Network.enable', NOTHING_KEPT, session));
    this.pipe.on('Network.responseReceived', ({ requestId, response }) => this.answered(requestId, response));
    this.pipe.on('Network.loadingFinished', ({ requestId }) => {
      const request = this.take(requestId);
      if (request) this.events.emit('completed', request);
    });
    this.pipe.on('Network.loadingFailed', (failure, session) => this.failed(failure, session));
  }

  /** The request is about to leave; one that a redirect brought bears the same id as before. */
  sent(request: RequestNotice): void {
    const before = this.open.get(request.id);
    if (before) this.events.emit('redirected', { ...before, redirectUrl: request.url });
    else if (this.open.size >= MOST_OPEN) this.open.delete(this.open.keys().next().value!);
    this.open.set(request.id, { ...request, status: 0, fromCache: false });
  }

  private answered(id: string, { status, fromDiskCache }: Protocol.Network.Response): void {
    const request = this.open.get(id);
    if (request) Object.assign(request, { status, fromCache: fromDiskCache ?? false });
  }

  private failed({ requestId, errorText }: Notice<'Network.loadingFailed'>, session: string): void {
    const request = this.take(requestId);
    if (!request) return;
    if (errorText.includes('ERR_CERT_')) this.certificateRefused(session, request.url, errorText);
    this.events.emit('failed', { ...request, error: errorText });
  }

  private take(id: string): Sent | undefined {
    const request = this.open.get(id);
    this.open.delete(id);
    return request;
  }
}
