import type { Protocol } from 'devtools-protocol';
import type { Pipe } from '../browser/pipe';
import { complain } from '../faults';
import type { Messages } from '../messages';
import { ANSWERS, CALL_HEADER, EXEMPT_ANSWERS, MAIL, isOwnBlank } from '../inBrowser/protocol';
import type { Exits } from '../pages/exits';
import { has, kindOf, may, mayReach } from '../rights';
import type { Targets } from '../targets';
import type { PageRequest, RequestDecision, RequestNotice, ResourceType, SchemeHandler } from '../types';
import { pageAddress, schemeAddress } from '../addresses/schemes';
import { Answers } from './answers';
import { Askers, type Paused } from './askers';
import type { LocalFiles } from './localFiles';
import { type Moves, valueOf } from './moves';
import type { Notices } from './notices';

const types: Partial<Record<Protocol.Network.ResourceType, ResourceType>> = {
  Stylesheet: 'stylesheet',
  Script: 'script',
  Image: 'image',
  Font: 'font',
  Media: 'media',
  TextTrack: 'media',
  XHR: 'xhr',
  Fetch: 'xhr',
  EventSource: 'xhr',
  Ping: 'ping',
  CSPViolationReport: 'ping',
  WebSocket: 'webSocket',
};

/** No script can read the answers to these: a frame shows them, or they are dropped. */
const unread: Protocol.Network.ResourceType[] = ['Document', 'Ping'];
/** Scripts read the answers to these as they are. Of everything else a page only shows or runs the content. */
const read: Protocol.Network.ResourceType[] = ['XHR', 'Fetch', 'EventSource'];

/** Without this line the browser would ask the blank page's host for an icon. */
const WITHOUT_ICON = '<link rel="icon" href="data:,">';

/** How often a request may be sent on. The hook sends none in circles, but a mistake in it could. */
const MOST_MOVES = 20;

/**
 * Makes the request one without a login. The browser adds its own cookies if that header is missing, but not if it is
 * empty. Its cache contains what the school has answered to the pupil, so the request also gets a header that leads past
 * the cache and means nothing to the server. That is "If-Range" for a whole file. For a part of a file it is
 * "If-None-Match", because with "If-Range" the server would send everything, and a film would have to load to its end.
 */
const asAnybody = (request: PageRequest): PageRequest => ({
  ...request,
  headers: {
    ...request.headers,
    Cookie: '',
    [valueOf(request.headers, 'range') ? 'If-None-Match' : 'If-Range']: '""',
  },
});

/**
 * Names the sender to the server, as every browser does for a request that may change something. This one does not, since
 * pages of the school may read every answer. Those do without: servers that do not expect them might refuse them.
 */
function withOrigin(paused: Paused): Paused {
  const { asker, request } = paused;
  if (!asker || may(asker, 'readAsPupil') || /^(GET|HEAD)$/.test(request.method)) return paused;
  const Origin = asker.isSandboxed ? 'null' : asker.origin;
  return { ...paused, request: { ...request, headers: { ...request.headers, Origin } } };
}

/** Returns the id of the synchronous call whose answer is requested. It is empty if a page looks for an extension. */
function callOf({ url, headers }: Protocol.Network.Request): string | undefined {
  if (url === EXEMPT_ANSWERS) return valueOf(headers, CALL_HEADER) ?? '';
  return url.startsWith(ANSWERS) ? url.slice(ANSWERS.length) : undefined;
}

const schemeOf = (url: string): string => url.slice(0, url.indexOf(':'));

/** Every request of every page, frame and worker passes here and is always answered. */
export class Requests {
  private hook: ((request: PageRequest) => Promise<RequestDecision> | RequestDecision) | null = null;
  private started = false;
  private readonly schemes = new Map<string, SchemeHandler>();
  private readonly askers: Askers;
  private readonly answers: Answers;

  constructor(
    private readonly pipe: Pipe,
    private readonly targets: Targets,
    private readonly messages: Messages,
    private readonly files: LocalFiles,
    private readonly notices: Notices,
    private readonly moves: Moves,
    private readonly exits: Exits,
  ) {
    this.askers = new Askers(pipe, targets);
    this.answers = new Answers(pipe, targets, this.askers, moves);
    pipe.on('Fetch.requestPaused', (paused) => {
      const isAnswer = paused.responseStatusCode !== undefined || paused.responseErrorReason !== undefined;
      const work = isAnswer ? this.answers.pass(paused) : this.lead(paused);
      work.catch((error: unknown) => {
        // A fault in the hook must not hold the page up.
        complain(`request ${paused.request.url}`, error);
        void this.answers.carryOut(paused, paused, undefined);
      });
    });
  }

  /** Must run before the first page, so that no request gets past the hook. */
  async start(): Promise<void> {
    this.started = true;
    const own = [...this.schemes.keys()].map((scheme) => ({ urlPattern: `${scheme}:*` }));
    const patterns = [{ urlPattern: 'http://*' }, { urlPattern: 'https://*' }, { urlPattern: EXEMPT_ANSWERS }, ...own];
    await this.pipe.send('Fetch.enable', { patterns });
  }

  onRequest(hook: (request: PageRequest) => Promise<RequestDecision> | RequestDecision): void {
    this.hook = hook;
  }

  handleScheme(scheme: string, handler: SchemeHandler): void {
    const isNew = !this.schemes.has(scheme);
    this.schemes.set(scheme, handler);
    if (isNew && this.started) void this.start();
  }

  /** Follows the request from one address to the next, as far as its page need not know of that. */
  private async lead(paused: Paused): Promise<void> {
    // Nobody asks for the client's own answers but the page that waits for one. A document is asked for by its leader.
    const isPlain = paused.resourceType !== 'Document' && callOf(paused.request) === undefined;
    if (isPlain) paused.asker = await this.askers.of(paused);
    let last = this.moves.isCarried(paused) ? await this.moves.withCookies(paused) : withOrigin(paused);
    let decision = await this.decide(last);
    for (let moves = 0; decision && 'redirect' in decision; moves++) {
      if (!this.goesUnseen(paused, decision.redirect)) break;
      last = await this.moves.move(last, decision.redirect);
      decision = moves < MOST_MOVES ? await this.decide(last) : { fail: 'in circles' };
    }
    await this.answers.carryOut(paused, last, decision);
  }

  /**
   * Whether the request goes to another address without the page's knowledge. A document must know its address, because
   * its links are relative to it. Everything else would lose by a redirect what the page has set: its "Authorization"
   * header, its cookies, the wish for no redirect. But the browser adds the pupil's cookies for the new address, so a
   * stranger's request is redirected and checked again there.
   */
  private goesUnseen(paused: Paused, url: string): boolean {
    if (paused.resourceType === 'Document') return false;
    if (!this.targets.isSchool(url)) return true;
    return !unread.includes(paused.resourceType) && this.askers.may(paused, 'readAsPupil');
  }

  /** May the request go there? Does the client have the answer itself? If not, the hook decides. */
  private async decide(paused: Paused): Promise<RequestDecision> {
    const answer = this.answerPage(paused);
    if (answer) return answer;
    if (this.notices.isWanted) this.notices.sent(this.outline(paused), paused.request.headers.Cookie);
    const decision = await (this.refuse(paused) ?? this.serve(paused) ?? this.askHook(paused));
    if (!decision || !('redirect' in decision)) return decision;
    const { redirect } = decision;
    return { redirect: this.schemes.has(schemeOf(redirect)) ? pageAddress(redirect) : redirect };
  }

  /** Answers at the addresses that only the host itself uses. */
  private answerPage(paused: Paused): Promise<RequestDecision> | RequestDecision {
    const { request, frameId, resourceType } = paused;
    // Only a frame without a page begins at this address. For a page the school may have something else there.
    if (isOwnBlank(request.url) && !this.targets.pageOfFrame(frameId))
      return { respond: { status: 200, headers: { 'content-type': 'text/html' }, body: WITHOUT_ICON } };
    const call = callOf(request);
    if (call === '') return { fail: 'nothing there' };
    if (call !== undefined) return this.answerCall(call, frameId);
    return request.url.startsWith(MAIL) && resourceType === 'Document' ? this.exits.writeMail(paused) : undefined;
  }

  private async answerCall(call: string, frameId: string): Promise<RequestDecision> {
    const text = await this.messages.pickUp(call, frameId);
    return { respond: text === null ? { status: 403 } : { status: 200, body: text } };
  }

  private refuse(paused: Paused): RequestDecision {
    const { request, frameId, resourceType } = paused;
    const { hosts, leads } = this.targets;
    // A service worker outlives its page, so strangers get none. The script of every new service worker passes here.
    const isWorker = 'Service-Worker' in request.headers;
    if (isWorker && !(has(kindOf(request.url, hosts), 'leaveWorkers') && leads.isClean(request.url)))
      return { respond: { status: 403 } };
    if (resourceType !== 'Document') return undefined;
    const refusal = this.exits.refuse(paused);
    if (!refusal) leads.asks(frameId, request.url);
    return refusal;
  }

  /** Answers with a local file, or from one of the client's schemes. */
  private serve(paused: Paused): Promise<RequestDecision> | undefined {
    const { url } = paused.request;
    if (this.files.isLocal(url)) return this.serveFile(paused);
    const address = schemeAddress(url);
    const handler = this.schemes.get(schemeOf(address));
    return handler && this.serveScheme(paused, address, handler);
  }

  private async serveFile(paused: Paused): Promise<RequestDecision> {
    const { request, resourceType, frameId, redirectedRequestId } = paused;
    const isDocument = resourceType === 'Document';
    // Everybody may show a local page in a frame, since they cannot look into it.
    const isShown = isDocument || (!read.includes(resourceType) && this.askers.may(paused, 'loadFiles'));
    if (!isShown && !this.askers.may(paused, 'readFiles')) return { respond: { status: 404 } };
    // Behind a redirect, the browser compares only the host with the page's content policy, which names one of our
    // scripts.
    if (resourceType === 'Script' && redirectedRequestId) return { respond: { status: 404 } };
    const respond = await this.files.answer(request.url, request.headers, isDocument);
    if (respond.status !== 404) return { respond };
    // A module that was found in this way names others beside itself. Then only the document tells where they are.
    const pages = [valueOf(request.headers, 'referer') ?? '', this.targets.documents.urlOf(frameId)];
    const redirect = await this.files.fromRoot(request.url, pages);
    if (redirect) return { redirect };
    // A local page may ask for a file that lies elsewhere. Only the hook knows where.
    const decision = await this.hook?.(this.describe(paused, request.url));
    return decision && 'redirect' in decision ? decision : { respond };
  }

  private async serveScheme(paused: Paused, address: string, handler: SchemeHandler): Promise<RequestDecision> {
    if (!this.askers.may(paused, 'readSchemes')) return { respond: { status: 404 } };
    const answer = await handler(this.describe(paused, address));
    if (!answer) return { fail: 'nothing there' };
    return 'redirect' in answer ? answer : { respond: answer };
  }

  private async askHook(paused: Paused): Promise<RequestDecision> {
    const { frameId, networkId, asker, resourceType } = paused;
    const { url } = paused.request;
    const { documents, leads } = this.targets;
    const isDocument = resourceType === 'Document';
    const isOutsiders = this.isOutsiders(paused);
    if (isOutsiders || (isDocument && leads.isLedByStranger(frameId, url))) this.notices.comesFromStranger(networkId);
    const request = isOutsiders ? asAnybody(this.describe(paused, url)) : this.describe(paused, url);
    const decision = await this.hook?.(request);
    const target = decision && 'redirect' in decision ? decision.redirect : undefined;
    const origin = asker?.origin ?? documents.ofFrame(frameId)?.origin ?? '';
    if (!mayReach(target ?? url, origin, this.askers.may(paused, 'reachNearby'))) return { fail: 'not for strangers' };
    if (!isDocument) return isOutsiders && !decision ? { headers: request.headers } : decision;
    if (target === undefined) {
      leads.sent(frameId, url);
      return this.exits.refuseAddress(paused) ?? decision;
    }
    // The request passes here again.
    leads.moved(frameId, url, target);
    return decision;
  }

  /**
   * Whether a request to the school comes from a page that is not entitled to the pupil's login. Here every page can
   * read the answers of every host, even pictures, and the browser sends the cookie of the single sign-on with every
   * request. A stranger would read as the pupil. So the stranger gets what the school answers to anybody. A
   * document of one of the school's services still has the login at its own host, as in every browser.
   */
  private isOutsiders({ request, resourceType, asker }: Paused): boolean {
    if (!asker || unread.includes(resourceType) || !this.targets.isSchool(request.url)) return false;
    const isAtHome = asker.origin === new URL(request.url).origin && !asker.isBrought;
    return !isAtHome && !may(asker, 'readAsPupil');
  }

  private outline({ request, resourceType, frameId, networkId, requestId }: Paused): RequestNotice {
    const isTop = resourceType === 'Document' && this.targets.pageOfFrame(frameId)?.targetId === frameId;
    // The browser reports every prefetched file as a script.
    const type = request.headers['Sec-Purpose']?.startsWith('prefetch') ? undefined : types[resourceType];
    return {
      id: networkId ?? requestId,
      url: request.url + (request.urlFragment ?? ''),
      type: resourceType === 'Document' ? (isTop ? 'mainFrame' : 'subFrame') : (type ?? 'other'),
      referrer: request.headers.Referer ?? '',
    };
  }

  private describe(paused: Paused, url: string): PageRequest {
    const { request, frameId } = paused;
    return {
      ...this.outline(paused),
      url: url + (request.urlFragment ?? ''),
      method: request.method,
      headers: request.headers,
      frameId: frameId ?? null,
      page: this.targets.pageOfFrame(frameId) ?? null,
    };
  }
}
