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

/** Whether the browser goes on to another address. It shows all other answers, even if one has moved to nowhere. */
const isRedirect = ({ responseStatusCode = 0, responseHeaders = [] }: Paused): boolean =>
  [301, 302, 303, 307, 308].includes(responseStatusCode) &&
  responseHeaders.some(({ name, value }) => /^location$/i.test(name) && value !== '');

/**
 * The browser tells the window's document nothing of an answer with Chinese text in its headers, such as a file's name. Then
 * a stranger's document would get no sandbox. So the text is written in codes like those in addresses, which browsers
 * understand in names of files, too. The buffer replaces halves of characters, which have no code.
 */
const readable = (value: string): string =>
  value.replace(/[^\0-\x7f]+/g, (text) => encodeURIComponent(Buffer.from(text).toString()));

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
    // The school may put its answer into a sandbox, and the window's document must be able to read the headers.
    const isDocument = last.resourceType === 'Document';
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
      ...((isDoubtful || isDocument || this.moves.isCarried(last)) && { interceptResponse: true }),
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
    const { requestId, networkId = '', resourceType, frameId, request, responseHeaders = [] } = paused;
    const { leads } = this.targets;
    const isDocument = resourceType === 'Document';
    if (this.nearer.take(networkId) && !(isDocument && !leads.isLedByStranger(frameId, request.url))) {
      return this.pipe.tell('Fetch.failRequest', { requestId, errorReason: 'AccessDenied' });
    }
    if (isDocument) leads.answered(frameId, responseHeaders);
    await this.moves.answered(paused);
    const isPage = isDocument && !isRedirect(paused);
    if (isPage && this.isApart(paused)) return this.passApart(paused);
    if (!isPage || !this.isWatched(paused) || responseHeaders.every(({ value }) => readable(value) === value))
      return this.pipe.tell('Fetch.continueRequest', { requestId });
    this.pipe.tell('Fetch.continueResponse', {
      requestId,
      responseCode: paused.responseStatusCode,
      // It must not be empty, and the browser has none of its own for a code such as 566.
      responsePhrase: 'OK',
      responseHeaders: responseHeaders.map(({ name, value }) => ({ name, value: readable(value) })),
    });
  }

  /**
   * Whether the window's document may have to change the headers of this page. All others stay as they are, since the
   * client cannot read names of files in older encodings, and would lose them.
   */
  private isWatched({ frameId, request: { url }, responseHeaders = [] }: Paused): boolean {
    const page = this.targets.pageOfFrame(frameId);
    if (!page || !has(kindOf(url, page), 'call')) return page?.targetId !== frameId;
    return responseHeaders.some(({ name }) => /^content-security-policy/i.test(name));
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
