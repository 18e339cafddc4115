import { setTimeout as pause } from 'node:timers/promises';
import type { Notice, Pipe } from '../browser/pipe';
import { NO_ORIGIN, type PageDocument } from '../documents';
import type { Lead } from '../pages/leads';
import { kindOf, may, type Right, type Standing } from '../rights';
import type { Targets } from '../targets';

/** Who has sent a request: a document, or a worker with the rights of its document. */
export interface Asker extends Standing {
  origin: string;
}

export interface Paused extends Notice<'Fetch.requestPaused'> {
  /** Who has sent the request. Absent for the next document of a frame. */
  asker?: Asker;
}

/** For requests whose sender nobody knows. */
const NOBODY: Asker = { kind: 'stranger', isTop: false, isBrought: false, isSandboxed: false, origin: 'null' };

/** How long after a request the browser may take to tell who has sent it. It does so once the page's script pauses. */
const PATIENCE_MS = 10_000;
/** A limit is needed because some requests never pass here, such as those for what a page has made itself. */
const MOST_SENT = 10_000;

const isLike = (one: Asker, other: Asker): boolean =>
  one.origin === other.origin &&
  one.kind === other.kind &&
  one.isBrought === other.isBrought &&
  one.isSandboxed === other.isSandboxed;

/** The blank page on which a page begins asks for nothing. */
const isBlank = ({ isTop, loader }: PageDocument): boolean => isTop && loader === undefined;

const originOf = (url: string): string => (URL.canParse(url) ? new URL(url).origin : 'null');

/** The document that a page will have next. Its server has said already whether it is in a sandbox. */
const nextOf = ({ page, url, byStranger, sentTo, isSandboxed = false }: Lead): Asker => ({
  kind: kindOf(url, page),
  isTop: true,
  isBrought: byStranger || sentTo !== undefined,
  isSandboxed,
  origin: isSandboxed ? NO_ORIGIN : originOf(url),
});

/** A request as the browser reports it. */
interface Sent {
  session: string;
  frameId?: string;
  /** The navigation that has brought the document. Requests of workers have none. */
  loader?: string;
}

/**
 * Finds out who has sent a request. A request tells only its frame, and a document sends its first requests before the
 * browser reports the document, and its last ones when the next document is there. Nothing that a page says about
 * itself counts, since it can fake its referrer.
 */
export class Askers {
  private readonly sent = new Map<string, Sent>();
  /** The ids of workers by their sessions. */
  private readonly workers = new Map<string, string>();
  /** Who has made each worker. A shared worker may outlive its document. */
  private readonly makers = new Map<string, Promise<Asker | undefined>>();
  private readonly waiting = new Set<() => void>();

  constructor(
    private readonly pipe: Pipe,
    private readonly targets: Targets,
  ) {
    pipe.on('Network.requestWillBeSent', ({ requestId, loaderId, frameId }, session) => {
      if (this.sent.size >= MOST_SENT) this.sent.delete(this.sent.keys().next().value!);
      // A document asks for a worker's script, too.
      const loader = loaderId || (frameId && targets.leads.loaderOf(frameId, session));
      this.sent.set(requestId, { session, frameId, loader });
      this.wake();
    });
    pipe.on('Target.attachedToTarget', ({ sessionId, targetInfo: { type, targetId } }) => {
      if (type === 'worker') this.workers.set(sessionId, targetId);
    });
    pipe.on('Target.detachedFromTarget', ({ sessionId }) => this.workers.delete(sessionId));
    pipe.on('Target.targetDestroyed', ({ targetId }) => this.makers.delete(targetId));
    pipe.on('Runtime.executionContextCreated', () => this.wake());
  }

  async of({ networkId, frameId }: Notice<'Fetch.requestPaused'>): Promise<Asker> {
    const possible = this.possible(frameId);
    // The browser reports requests late while a page's scripts are busy. Mostly it does not matter who has sent this one.
    if (possible.length > 0 && possible.every((one) => one && isLike(one, possible[0]!))) return possible[0]!;
    const sender = networkId && (await this.senderOf(networkId));
    if (sender) return sender;
    // The browser does not tell who has sent the last requests of a document that is gone. So they get only what each of
    // the frame's last documents may.
    const last = this.targets.documents.lately(frameId);
    return last.find((one) => !may(one, 'readAsPupil')) ?? last[0] ?? this.workerOf(frameId);
  }

  /** Whether the page, frame or worker that has sent the request is still there. The browser need not have told who it is. */
  isThere(id: string): boolean {
    const sent = this.sent.get(id);
    return !sent || this.targets.pageOfSession(sent.session) !== undefined;
  }

  /** Whether the sender of the request has the right. For the next document of a frame, whoever leads the frame counts. */
  may({ asker, frameId, request }: Paused, right: Right): boolean {
    return asker ? may(asker, right) : !this.targets.leads.isLedByStranger(frameId, request.url);
  }

  /** Returns all documents that can have sent a request of this frame now. An unknown one stands for a frame's next. */
  private possible(frameId: string): (Asker | undefined)[] {
    const { documents, leads } = this.targets;
    const lately: Asker[] = documents.lately(frameId).filter((document) => !isBlank(document));
    const coming = leads.coming(frameId);
    if (!coming) return lately;
    // The page around a frame can put it into a sandbox, of which nobody tells.
    return [...lately, coming.page.targetId === frameId ? nextOf(coming) : undefined];
  }

  /** Waits until the browser has reported the request and its document. */
  private async senderOf(id: string): Promise<Asker | undefined> {
    const isLate = pause(PATIENCE_MS, true, { ref: false });
    for (;;) {
      const sent = this.sent.get(id);
      const worker = sent && this.workers.get(sent.session);
      if (worker) return this.makerOf(worker);
      if (sent && !sent.frameId) return undefined;
      const found = sent && this.documentOf(sent);
      const isOver = !found && (await Promise.race([isLate, new Promise<void>((done) => this.waiting.add(done))]));
      if (found || isOver) return found;
    }
  }

  private documentOf({ session, frameId = '', loader }: Sent): Asker | undefined {
    const ofSession = this.targets.documents.lately(frameId).filter((document) => document.session === session);
    // Some documents were there before the browser told the session of navigations.
    const isEarly = this.targets.leads.loaderOf(frameId, session) === undefined;
    return isEarly ? ofSession[0] : ofSession.find((document) => document.loader === loader);
  }

  /** The request for a worker's script has the worker's id. */
  private makerOf(worker: string): Promise<Asker | undefined> {
    const maker = this.makers.get(worker) ?? this.senderOf(worker);
    this.makers.set(worker, maker);
    return maker;
  }

  /** The requests of shared workers and service workers carry an id of their own instead of a frame's. */
  private async workerOf(id: string): Promise<Asker> {
    // This fails for frames that are gone.
    const found = await this.pipe.send('Target.getTargetInfo', { targetId: id }).catch(() => undefined);
    if (found?.targetInfo.type === 'shared_worker') return (await this.makerOf(id)) ?? NOBODY;
    if (found?.targetInfo.type !== 'service_worker') return NOBODY;
    // Only documents that may have one have registered it, perhaps before this start of the client.
    const origin = originOf(found.targetInfo.url);
    return { ...NOBODY, kind: kindOf(origin, this.targets.hosts), origin };
  }

  private wake(): void {
    for (const done of this.waiting) done();
    this.waiting.clear();
  }
}
