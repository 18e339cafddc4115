import type { Protocol } from 'devtools-protocol';
import type { Notice, Pipe } from '../browser/pipe';
import type { Emitter } from '../events';
import type { RequestNotice, SessionEvents } from '../types';
import { valueOf } from './moves';

interface Sent extends RequestNotice {
  cookie: string;
  status: number;
  fromCache: boolean;
  isStrangers?: true;
}

/** The browser need not keep bodies, which nobody here reads. A `maxPostDataSize` of 0 would mean "no limit". */
export const NOTHING_KEPT = { maxTotalBufferSize: 0, maxResourceBufferSize: 0, maxPostDataSize: 1 };

/** A limit is needed because the browser does not report the end of some requests: those of pages that are gone. */
const MOST_OPEN = 10_000;

/** Reports what happens to the pages' requests, but only once somebody listens, because it costs time for each. */
export class Notices {
  private readonly open = new Map<string, Sent>();
  isWanted = false;

  constructor(
    private readonly pipe: Pipe,
    private readonly events: Emitter<SessionEvents>,
    /** The browser has refused a server's certificate. */
    private readonly certificateRefused: (session: string, url: string, error: string) => void,
  ) {}

  begin(): void {
    if (this.isWanted) return;
    this.isWanted = true;
    this.pipe.on('Network.responseReceived', ({ requestId, response }) => this.answered(requestId, response));
    this.pipe.on('Network.responseReceivedExtraInfo', ({ requestId, headers, blockedCookies }) => {
      const request = this.open.get(requestId);
      const lines = valueOf(headers, 'set-cookie')?.split('\n') ?? [];
      const taken = lines.filter((line) => !blockedCookies.some(({ cookieLine }) => cookieLine === line));
      if (request && !request.isStrangers && taken.length > 0)
        this.events.emit('cookies', request.url, taken, request.cookie);
    });
    this.pipe.on('Network.loadingFinished', ({ requestId }) => {
      const request = this.take(requestId);
      if (request) this.events.emit('completed', request);
    });
    this.pipe.on('Network.loadingFailed', (failure, session) => this.failed(failure, session));
  }

  /** Called when a request is about to be sent. After a redirect it comes again with the same id. */
  sent(request: RequestNotice, cookie = ''): void {
    const before = this.open.get(request.id);
    if (before) this.events.emit('redirected', before);
    else if (this.open.size >= MOST_OPEN) this.open.delete(this.open.keys().next().value!);
    this.open.set(request.id, { ...request, cookie, status: 0, fromCache: false });
  }

  /** The cookies that the answer sets are not reported. A stranger could sign the pupil in or out with them. */
  comesFromStranger(id = ''): void {
    const request = this.open.get(id);
    if (request) request.isStrangers = true;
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
