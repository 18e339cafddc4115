import type { Protocol } from 'devtools-protocol';
import type { Notice, Pipe } from '../browser/pipe';
import type { Messages } from '../messages';
import { ANSWERS, LOCAL_BLANK } from '../inBrowser/protocol';
import type { Targets } from '../targets';
import type { PageRequest, PageResponse, RequestDecision, RequestNotice, ResourceType, SchemeHandler } from '../types';
import { pageAddress, schemeAddress } from './addresses';
import type { LocalFiles } from './localFiles';
import type { Notices } from './notices';
import { Readers } from './readers';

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

/** Their answers are shown or dropped. Pages also send them while they are left, when nobody knows whose they are. */
const unread: Protocol.Network.ResourceType[] = ['Document', 'Image', 'Ping'];

type Paused = Notice<'Fetch.requestPaused'>;

const schemeOf = (url: string): string => url.slice(0, url.indexOf(':'));

/** Every request of every page, frame and worker passes here and is always answered. */
export class Requests {
  private hook: ((request: PageRequest) => Promise<RequestDecision> | RequestDecision) | null = null;
  private started = false;
  private readonly schemes = new Map<string, SchemeHandler>();
  private readonly readers: Readers;

  constructor(
    private readonly pipe: Pipe,
    private readonly targets: Targets,
    private readonly messages: Messages,
    private readonly files: LocalFiles,
    private readonly notices: Notices,
  ) {
    this.readers = new Readers(pipe, targets);
    pipe.on('Fetch.requestPaused', (paused) => {
      this.decide(paused).then(
        (decision) => this.carryOut(paused, decision),
        (error: Error) => {
          // A fault in the hook must not hold the page up.
          console.error(`request ${paused.request.url}: ${error.message}`);
          this.carryOut(paused, undefined);
        },
      );
    });
  }

  /** Before the first page: nothing gets past the hook. */
  async start(): Promise<void> {
    this.started = true;
    const own = [...this.schemes.keys()].map((scheme) => ({ urlPattern: `${scheme}:*` }));
    const patterns = [{ urlPattern: 'http://*' }, { urlPattern: 'https://*' }, ...own];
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

  private async decide(paused: Paused): Promise<RequestDecision> {
    const { url } = paused.request;
    if (url === LOCAL_BLANK) return { respond: { status: 200, headers: { 'content-type': 'text/html' } } };
    if (url.startsWith(ANSWERS)) {
      const text = await this.messages.pickUp(url.slice(ANSWERS.length), paused.frameId);
      return { respond: text === null ? { status: 403 } : { status: 200, body: text } };
    }
    // A service worker outlives its page. No document can register one without its script passing here.
    if ('Service-Worker' in paused.request.headers && !this.targets.isEntitled(url)) {
      return { respond: { status: 403 } };
    }
    if (this.notices.isWanted) this.notices.sent(this.outline(paused));
    const isDocument = paused.resourceType === 'Document';
    if (isDocument) this.readers.navigates(paused.frameId, url);
    if (this.files.isLocal(url)) {
      // Whoever frames a local page cannot look into it.
      if (!isDocument && !(await this.readers.mayRead(paused.frameId))) return { respond: { status: 404 } };
      const respond = await this.files.answer(url, paused.request.headers, isDocument);
      // A local page may ask for what lies elsewhere: only the hook knows.
      const decision = respond.status === 404 ? await this.hook?.(this.describe(paused, url)) : undefined;
      return decision && 'redirect' in decision ? decision : { respond };
    }
    const own = schemeAddress(url);
    const handler = this.schemes.get(schemeOf(own));
    if (handler) {
      const respond = await handler(this.describe(paused, own));
      return respond ? { respond } : { fail: 'nothing there' };
    }
    if (await this.borrowsLogin(paused)) return { fail: 'not for strangers' };
    const request = this.describe(paused, url);
    const decision = await this.hook?.(request);
    return (await this.scriptInPlace(request, decision)) ?? decision;
  }

  /**
   * Every page can read the answers of every host here, and the single sign-on's cookie goes along whoever asks: a
   * stranger would read as the pupil. The hook cannot take a cookie off a request, so the request fails.
   */
  private async borrowsLogin({ request, resourceType, frameId }: Paused): Promise<boolean> {
    if (!request.headers.Cookie || unread.includes(resourceType) || !this.targets.isEntitled(request.url)) return false;
    return !(await this.readers.mayRead(frameId));
  }

  /**
   * A script that is sent to its own address under one of our schemes is answered where it was asked for. A module is
   * known by its address: what it imports from beside the other one would run a second time.
   */
  private async scriptInPlace(request: PageRequest, decision: RequestDecision): Promise<RequestDecision> {
    if (request.type !== 'script' || !decision || !('redirect' in decision)) return;
    const scheme = schemeOf(decision.redirect);
    if (decision.redirect !== request.url.replace(/^\w+/, scheme)) return;
    const respond = await this.schemes.get(scheme)?.({ ...request, url: decision.redirect });
    if (respond) return { respond };
  }

  private outline({ request, resourceType, frameId, networkId, requestId }: Paused): RequestNotice {
    const isTop = resourceType === 'Document' && this.targets.pageOfFrame(frameId)?.targetId === frameId;
    // A file that a page's hint fetches ahead is announced as a script's request.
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

  private carryOut({ requestId, request }: Paused, decision: RequestDecision): void {
    // A page that has gone meanwhile waits for nothing: all answers are told, not asked.
    if (!decision) this.pipe.tell('Fetch.continueRequest', { requestId });
    else if ('fail' in decision) this.pipe.tell('Fetch.failRequest', { requestId, errorReason: 'Failed' });
    else if ('headers' in decision) {
      // A referrer that is given here is sent whole to wherever the request is led on: the browser's own is cut there.
      const isOwnReferrer = (name: string, value: string): boolean =>
        name.toLowerCase() === 'referer' && value === request.headers[name];
      const given = Object.entries(decision.headers).filter(([name, value]) => !isOwnReferrer(name, value));
      const headers = given.map(([name, value]) => ({ name, value }));
      this.pipe.tell('Fetch.continueRequest', { requestId, headers });
    } else if ('redirect' in decision) {
      const { redirect } = decision;
      const location = this.schemes.has(schemeOf(redirect)) ? pageAddress(redirect) : redirect;
      // 307 keeps method and body.
      this.respond(requestId, request, { status: 307, headers: { location } });
    } else this.respond(requestId, request, decision.respond);
  }

  private respond(requestId: string, request: Protocol.Network.Request, { status, headers, body }: PageResponse): void {
    const origin = Object.entries(request.headers).find(([name]) => name.toLowerCase() === 'origin')?.[1];
    const all = { 'access-control-allow-origin': origin ?? '*', ...headers };
    this.pipe.tell('Fetch.fulfillRequest', {
      requestId,
      responseCode: status,
      responseHeaders: Object.entries(all).map(([name, value]) => ({ name, value })),
      body: Buffer.from(body ?? '').toString('base64'),
    });
  }
}
