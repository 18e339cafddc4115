import type { Protocol } from 'devtools-protocol';
import type { Pipe } from '../browser/pipe';
import type { Unsubscribe } from '../types';

type Space = Protocol.Network.IPAddressSpace;

/** A limit is needed because the browser does not report the end of some requests: those of pages that are gone. */
const MOST_WATCHED = 1000;

const spaces: Space[] = ['Local', 'Loopback'];
const isNearer = (one: Space, other: Space): boolean => spaces.indexOf(one) > spaces.indexOf(other);

/**
 * Finds requests that reach a host nearer than the page that asks: on this machine, or in the network around it.
 * Anybody can give such a host a public name, and only the browser knows where a name has led. It tells that just
 * before the answer. By itself it refuses nothing here, because pages of the school may read every answer.
 */
export class Nearer {
  private readonly watched = new Map<string, { asker: Space; isNearer: boolean }>();
  private stops: Unsubscribe[] = [];

  constructor(private readonly pipe: Pipe) {
    pipe.on('Network.loadingFailed', ({ requestId }) => this.take(requestId));
  }

  /** Call this before the request is sent. */
  watch(id: string): void {
    if (this.watched.size === 0) this.listen();
    this.watched.set(id, { asker: 'Unknown', isNearer: false });
    if (this.watched.size > MOST_WATCHED) this.take(this.watched.keys().next().value!);
  }

  /** Call this when the answer has come. Returns whether the host was nearer than the page. */
  take(id: string): boolean {
    const request = this.watched.get(id);
    if (this.watched.delete(id) && this.watched.size === 0) for (const stop of this.stops) stop();
    return request?.isNearer ?? false;
  }

  /** Listens only while a request is watched, since these notices come for every file of every page. */
  private listen(): void {
    this.stops = [
      this.pipe.on('Network.requestWillBeSentExtraInfo', ({ requestId, clientSecurityState }) => {
        const request = this.watched.get(requestId);
        if (request && clientSecurityState) request.asker = clientSecurityState.initiatorIPAddressSpace;
      }),
      this.pipe.on('Network.responseReceivedExtraInfo', ({ requestId, resourceIPAddressSpace }) => {
        const request = this.watched.get(requestId);
        if (request) request.isNearer = isNearer(resourceIPAddressSpace, request.asker);
      }),
    ];
  }
}
