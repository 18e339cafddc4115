import type { Protocol } from 'devtools-protocol';
import type { Pipe } from '../browser/pipe';
import { ISOLATED, ISOLATION, SCHOOL_IN_FRAME } from '../inBrowser/contentPolicy';
import { has, kindOf, may } from '../rights';
import type { Targets } from '../targets';
import type { PageResponse, RequestDecision } from '../types';
import type { Askers, Paused } from './askers';
import { FewAtOnce } from './fewAtOnce';
import { isFilePart, readPart } from './fileAnswer';
import { LongAnswers } from './longAnswers';
import { type Moves, valueOf } from './moves';
import { Nearer } from './nearer';

/**
 * With these headers, the browser lets no other document reach into the page, nor the page into another, and gives it
 * neither camera nor microphone nor the whole screen.
 */
const APART = {
  [ISOLATION]: ISOLATED,
  'permissions-policy': 'camera=(), microphone=(), fullscreen=()',
};

/**
 * The browser takes up to a millisecond for an answer, and does nothing else meanwhile. A game can ask for a thousand
 * small files at once, and a class that waits behind all their answers is late.
 */
const MOST_AT_ONCE = 8;

const isRedirect = (status = 0): boolean => status >= 300 && status < 400 && status !== 304;

/** Carries out what was decided about a request. If it went on to its server, the server's answer passes here, too. */
export class Answers {
  private readonly nearer: Nearer;
  private readonly long = new LongAnswers();
  private readonly small = new FewAtOnce(MOST_AT_ONCE);
  /** A stranger can ask for thousands of files. The class must not wait behind these answers. */
  private readonly ofStrangers = new FewAtOnce(MOST_AT_ONCE);
  /** Nor must anybody wait behind the answers for files that a stranger does not get. */
  private readonly refusals = new FewAtOnce(1);

  constructor(
    private readonly pipe: Pipe,
    private readonly targets: Targets,
    private readonly askers: Askers,
    private readonly moves: Moves,
  ) {
    this.nearer = new Nearer(pipe);
    pipe.on('Network.loadingFailed', ({ requestId }) => this.long.giveUp(requestId));
  }

  /** `last` is the request as it is sent, perhaps to another address than the browser has asked for. */
  async carryOut(asked: Paused, last: Paused, decision: RequestDecision): Promise<void> {
    const { requestId, request, frameId } = asked;
    // If the page is gone, nobody waits for these commands. So their failures are ignored.
    if ((decision && 'fail' in decision) || this.targets.hasEnded(frameId)) {
      this.fail(requestId);
    } else if (decision && 'redirect' in decision) {
      // 307 keeps method and body.
      await this.respond(asked, { status: 307, headers: { location: decision.redirect } });
    } else if (decision && 'respond' in decision) {
      const { headers, ...answer } = decision.respond;
      await this.respond(asked, {
        ...answer,
        headers: { ...headers, ...(this.isApart(last) && this.apart(last)) },
      });
    } else this.passOn(requestId, request, last, decision?.headers);
  }

  private fail(requestId: string): void {
    this.pipe.tell('Fetch.failRequest', { requestId, errorReason: 'Failed' });
  }

  private passOn(id: string, asked: Protocol.Network.Request, last: Paused, changed?: Record<string, string>): void {
    const { url, headers } = last.request;
    const { networkId } = last;
    const isDoubtful = networkId !== undefined && this.isDoubtful(last);
    // The school may put its answer into a sandbox.
    const isOfSchool = last.resourceType === 'Document' && this.targets.isSchool(url);
    if (isDoubtful) this.nearer.watch(networkId);
    const given = changed ?? (headers === asked.headers ? undefined : headers);
    // After a redirect the browser shortens its own referrer, but not one set here. So an unchanged one is left out.
    const isOwnReferrer = (name: string, value: string): boolean =>
      name.toLowerCase() === 'referer' && value === asked.headers[name];
    this.pipe.tell('Fetch.continueRequest', {
      requestId: id,
      ...(url !== asked.url && { url: url.split('#', 1)[0] }),
      ...(given && {
        headers: Object.entries(given)
          .filter(([name, value]) => !isOwnReferrer(name, value))
          .map(([name, value]) => ({ name, value })),
      }),
      ...((isDoubtful || isOfSchool || this.moves.isCarried(last)) && { interceptResponse: true }),
    });
  }

  private async respond(
    { requestId, networkId, request, frameId, resourceType, asker }: Paused,
    { status, headers, body: content = '' }: PageResponse,
  ): Promise<void> {
    const all = { 'access-control-allow-origin': valueOf(request.headers, 'origin') ?? '*', ...headers };
    const whole = { status, headers: all, body: request.method === 'HEAD' ? '' : content };
    // The page does not notice that the browser gets the answer elsewhere. For an address of another kind, like that of a
    // synchronous call under a strict policy, the browser asks no server.
    const answer = /^https?:/.test(request.url) ? this.long.forPipe(whole, resourceType === 'Media') : whole;
    if (!answer) {
      const { documents } = this.targets;
      const document = documents.ofFrame(frameId);
      const id = networkId ?? requestId;
      // The browser tells nothing of the requests that end together with a worker.
      const isThere = (): boolean => documents.ofFrame(frameId) === document && this.askers.isThere(id);
      const url = await this.long.addressOf(whole, id, isThere);
      return this.pipe.tell('Fetch.continueRequest', { requestId, url });
    }
    const { body = '' } = answer;
    // A file that takes long to read must not take up a turn.
    const bytes = isFilePart(body) ? await readPart(body) : Buffer.from(body);
    const fulfilled = {
      requestId,
      responseCode: status,
      responseHeaders: Object.entries(answer.headers ?? {}).map(([name, value]) => ({ name, value })),
      body: bytes.toString('base64'),
    };
    const isStrangers = asker && !may(asker, 'readSchemes') && !may(asker, 'loadFiles');
    const queue = !isStrangers ? this.small : status < 400 ? this.ofStrangers : this.refusals;
    await queue.run(async () => {
      // The frame's process may have ended while the answer waited.
      if (this.targets.hasEnded(frameId)) return this.fail(requestId);
      await this.pipe.send('Fetch.fulfillRequest', fulfilled).catch(() => {});
    });
  }

  /** Passes on what a server has answered. */
  async pass(paused: Paused): Promise<void> {
    const { requestId, networkId = '', resourceType, frameId, request } = paused;
    const { leads } = this.targets;
    const isDocument = resourceType === 'Document';
    if (this.nearer.take(networkId) && !(isDocument && !leads.isLedByStranger(frameId, request.url))) {
      return this.pipe.tell('Fetch.failRequest', { requestId, errorReason: 'AccessDenied' });
    }
    if (isDocument) leads.answered(frameId, paused.responseHeaders);
    await this.moves.answered(paused);
    if (this.isApart(paused) && !isRedirect(paused.responseStatusCode)) return this.passApart(paused);
    this.pipe.tell('Fetch.continueRequest', { requestId });
  }

  /**
   * Whether the answer is a page that could call, but that a stranger brings into a frame. If there is a page of the same
   * origin around the frame, the two could do everything with each other, calls to the client included.
   */
  private isApart = ({ resourceType, frameId, request: { url } }: Paused): boolean =>
    resourceType === 'Document' &&
    has(kindOf(url, this.targets.hosts), 'call') &&
    this.targets.leads.isLedByStranger(frameId, url);

  /** The headers that set such a page apart. In a frame, it also leads and asks nobody. */
  private apart = ({ frameId }: Paused): Record<string, string> => ({
    ...APART,
    ...(this.targets.pageOfFrame(frameId)?.targetId !== frameId && {
      'content-security-policy': SCHOOL_IN_FRAME,
    }),
  });

  /** The browser heeds a new header only if it gets the whole answer anew. */
  private async passApart(paused: Paused): Promise<void> {
    const { requestId, responseStatusCode = 200, responseHeaders = [] } = paused;
    const { body, base64Encoded } = await this.pipe.send('Fetch.getResponseBody', { requestId });
    this.pipe.tell('Fetch.fulfillRequest', {
      requestId,
      responseCode: responseStatusCode,
      responseHeaders: [
        ...responseHeaders.filter(({ name }) => !/^(content-(encoding|length)|transfer-encoding)$/i.test(name)),
        ...Object.entries(this.apart(paused)).map(([name, value]) => ({ name, value })),
      ],
      body: base64Encoded ? body : Buffer.from(body).toString('base64'),
    });
  }

  /** Whether the answer has to be checked, because the host's name may lead to this machine. */
  private isDoubtful = (paused: Paused): boolean =>
    !this.targets.isSchool(paused.request.url) && !this.askers.may(paused, 'reachNearby');
}
