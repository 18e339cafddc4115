import type { Protocol } from 'devtools-protocol';
import type { Emitter } from '../events';
import type { PageEvents, Unsubscribe } from '../types';
import { failureCode } from './failures';
import { groundOnceFilled, HAS_CONTENT, HAS_TEXT } from './unseen';

/** What `Loads` needs of the page. */
export interface LoadingPage extends Pick<Emitter<PageEvents>, 'emit'> {
  evaluate(expression: string): Promise<unknown>;
  /** Makes the browser stop loading. */
  abort(): void;
  /** Calls the listener whenever something that the page loads has brought more data. */
  onData(listener: () => void): Unsubscribe;
  isInSight(): boolean;
  /** Whether the page's window shows no views. Under a view a page may stay empty. */
  isAlone(): boolean;
  /** The hidden page has something to show. */
  filled(ground: string): void;
}

/** From the first navigation until the page is at rest. A navigation that replaces another belongs to the same load. */
interface Load {
  /** The address of the latest navigation. */
  url: string;
  /** The client's latest call to load a page. It gets the error if the load fails. */
  caller?: { fail(error: Error): void };
  /** What the browser still has to report for that call. Until then its notices may belong to an earlier navigation. */
  awaits?: 'answer' | 'start';
  /** The reason why that call has brought no document. */
  refusal?: string;
  /** The browser's id of the navigation whose document is still to come. */
  coming?: string;
  /** The server's status for the latest navigation. */
  status?: number;
  /** The answer is a PDF or a picture, for example. There is nothing to look for in the document that shows it. */
  isFile?: boolean;
  hasStopped: boolean;
  waiting: (() => void)[];
}

/** The document that the page holds. */
interface Arrived {
  /** The address that the browser could not load, when the document is its own error page. */
  unreachable?: string;
  isParsed?: true;
  hasShown?: true;
  /** The end of its load has been reported, as finished or failed. */
  isTold?: true;
}

const ABORTED = 'net::ERR_ABORTED';
/** The server has answered, but with an error instead of the page. */
const BAD_ANSWER = 'net::ERR_HTTP_RESPONSE_CODE_FAILURE';

const ERROR_CODE = 'globalThis.loadTimeDataRaw?.errorCode';
/**
 * Whether a page offers anything but text: a script, which may be a whole application, or a way to another page of the
 * same window. The pages with which servers and gateways refuse a request have nothing of this.
 */
const LEADS_ON = `document.querySelector(
  'script, form, iframe, frame, meta[http-equiv=refresh i], a[href]:not([href^="mailto:" i], [target=_blank i])',
) !== null`;
const HAS_ANYTHING = `Boolean(document.querySelector('head *, body *') || document.documentElement?.textContent.trim())`;

/**
 * Follows the loads of one page. Only a navigation to another document begins a load. The browser's notices "started
 * loading" and "stopped loading" are of no use for that, since they come for route changes as well.
 */
export class Loads {
  private present: Load | undefined;
  /** At first this is the blank page, which is not reported. */
  private document: Arrived = { isTold: true };
  /** Grows with every navigation. What was found out about an earlier one no longer counts. */
  private turn = 0;
  /**
   * Limits the time without any data until the page shows something. It outlasts a load that finishes with an empty page.
   */
  private timer: NodeJS.Timeout | undefined;
  /** Set while `timer` runs. The browser's notices of data are many, so they are read only then. */
  private stopListening: Unsubscribe | undefined;
  /** The browser has made the page's frame. */
  private hasFrame = false;
  /** When the document came, or data for it. */
  private heardAt = 0;

  constructor(
    private readonly page: LoadingPage,
    readonly showWithinMs?: number,
  ) {}

  /** Whether the browser has not yet answered the client's own call. */
  isOwed = (): boolean => this.present?.awaits === 'answer';

  /** Resolves when nothing is loading. */
  async idle(): Promise<void> {
    while (this.present) await new Promise<void>((done) => this.present?.waiting.push(done));
  }

  // --- what the client wants ---------------------------------------------------------------------------------------------

  load(url: string, navigate: () => Promise<Protocol.Page.NavigateResponse>): Promise<void> {
    return new Promise((done, fail) => {
      const caller = { fail };
      const load = Object.assign(this.begin(url), { caller, awaits: 'answer', refusal: undefined }) as Load;
      load.waiting.push(done);
      const counts = (): boolean => this.present === load && load.caller === caller;
      navigate().then(
        ({ errorText, isDownload }) => {
          if (!counts()) return;
          load.awaits = undefined;
          load.refusal = errorText || (isDownload ? ABORTED : undefined);
          void this.settle();
        },
        (error: Error) => {
          if (!counts()) return;
          fail(error);
          this.end();
        },
      );
    });
  }

  /** Fails the load of an address that the browser cannot even be asked for. */
  refuse(url: string, text: string): void {
    this.begin(url).caller = undefined;
    this.fail(text);
  }

  reload(url: string): void {
    Object.assign(this.begin(url), { caller: undefined, awaits: 'start', refusal: undefined });
  }

  /** Ends the load, if any. `tell` emits the end: its listeners find the page at rest, and may load it again. */
  end(tell?: () => void): void {
    this.stopWaiting();
    this.rest(tell);
  }

  /** Ends the load without any event. */
  drop(): void {
    this.stopWaiting();
    this.document = {};
    this.release();
  }

  // --- what the browser says ---------------------------------------------------------------------------------------------

  /** A browser that has only just started can take long for this. That is no fault of the page that is to be loaded. */
  framed(): void {
    this.hasFrame = true;
    if (this.present) this.wait(this.present);
  }

  started(navigation: string, url: string): void {
    const load = this.begin(url);
    load.coming = navigation;
    if (load.awaits === 'start') load.awaits = undefined;
    this.page.emit('load-started');
  }

  answered({ status, mimeType }: Pick<Protocol.Network.Response, 'status' | 'mimeType'>): void {
    if (this.present) Object.assign(this.present, { status, isFile: !/^text\/|html/.test(mimeType) });
  }

  arrived({ loaderId, unreachableUrl }: Protocol.Page.Frame): void {
    this.document = { unreachable: unreachableUrl };
    if (this.showWithinMs && !unreachableUrl && !this.hasServerFailed()) void this.lookUnseen(this.showWithinMs);
    if (!this.present) return;
    if (this.present.isFile && !unreachableUrl) this.document.hasShown = true;
    // An earlier navigation that gave way to this one has not failed. Any other reason belongs to the error page.
    if (!unreachableUrl || this.present.refusal === ABORTED) this.present.refusal = undefined;
    this.notComing(loaderId);
  }

  /** The navigation has ended, with or without a document. */
  notComing(navigation: string): void {
    if (this.present?.coming === navigation) this.present.coming = undefined;
  }

  /** Returns whether a document is loading, other than the browser's error page. */
  parsed(): boolean {
    this.document.isParsed = true;
    return !this.document.isTold && !this.document.unreachable;
  }

  shown(): void {
    this.document.hasShown = true;
  }

  stopped(): void {
    if (!this.present) return;
    this.present.hasStopped = true;
    void this.settle();
  }

  // --- how a load ends ---------------------------------------------------------------------------------------------------

  private begin(url: string): Load {
    const load = (this.present ??= { url, hasStopped: false, waiting: [] });
    load.url = url;
    load.status = undefined;
    load.hasStopped = false;
    this.turn++;
    this.wait(load);
    return load;
  }

  /** Gives the load its full time. */
  private wait(load: Load): void {
    this.stopWaiting();
    if (!this.showWithinMs || !this.hasFrame) return;
    this.timer = setTimeout(() => this.timeIsUp(load), this.showWithinMs).unref();
    this.stopListening = this.page.onData(() => this.received());
  }

  private stopWaiting(): void {
    clearTimeout(this.timer);
    this.stopListening?.();
    this.stopListening = undefined;
  }

  /** On a slow line a page may take any time, as long as data still comes. */
  private received(): void {
    // Until the new document is there, only the last one can have got data.
    if (this.present && !this.hasArrived(this.present)) return;
    if (this.document.hasShown) return this.stopWaiting();
    this.heardAt = performance.now();
    this.timer?.refresh();
  }

  private hasArrived = ({ awaits, refusal, coming }: Load): boolean => !awaits && !refusal && !coming;

  private rest(tell?: () => void): void {
    const wasRunning = this.present !== undefined;
    this.release();
    tell?.();
    if (wasRunning) this.page.emit('load-stopped');
  }

  private release(): void {
    for (const done of this.present?.waiting ?? []) done();
    this.present = undefined;
    this.document.isTold = true;
    this.turn++;
  }

  private async settle(): Promise<void> {
    const { present: load, document, turn } = this;
    if (!load?.hasStopped || load.awaits) return;
    if (load.refusal) return this.fail(load.refusal);
    // No new document has come: the page has asked for a download, for example, and stays what it was.
    if (document.isTold) return this.end();
    // A gateway's error page has no button that leads out of the window.
    if (this.showWithinMs && this.hasServerFailed()) return this.fail(BAD_ANSWER);
    const fault = await this.faultOf(document);
    if (turn !== this.turn) return;
    if (fault) this.fail(fault);
    else this.rest(() => this.page.emit('load-finished'));
  }

  private hasServerFailed = (): boolean => (this.present?.status ?? 0) >= 500;
  /** Some servers can show an application only with the status 404, so this alone is no failure. */
  private isRefused = (): boolean => (this.present?.status ?? 0) >= 400;

  private async lookUnseen(patienceMs: number): Promise<void> {
    const { document } = this;
    this.heardAt = performance.now();
    const isWanted = (): boolean => document === this.document && performance.now() < this.heardAt + patienceMs;
    const ground = await groundOnceFilled(this.page, isWanted, this.isRefused() ? LEADS_ON : 'true');
    if (ground === undefined) return;
    document.hasShown = true;
    this.page.filled(ground);
  }

  private async faultOf(document: Arrived): Promise<string | undefined> {
    const ask = (expression: string): Promise<unknown> => this.page.evaluate(expression).catch(() => undefined);
    if (document.unreachable) {
      // If the page itself caused the failed load, only the browser's error page knows the reason.
      const code = await ask(ERROR_CODE);
      return `net::${typeof code === 'string' ? code : 'ERR_FAILED'}`;
    }
    if (!this.showWithinMs) return undefined;
    if (this.isRefused() && (await ask(LEADS_ON)) === false) return BAD_ANSWER;
    if (document.hasShown) return undefined;
    // A complete document may still fill itself by script. One that was cut off must show something already.
    const answer = await ask(`[${HAS_ANYTHING}, ${HAS_TEXT}]`);
    const [hasAnything = true, hasText = true] = (answer ?? []) as boolean[];
    return (document.isParsed ? hasAnything : hasText) ? undefined : 'net::ERR_EMPTY_RESPONSE';
  }

  private timeIsUp(load: Load): void {
    this.stopWaiting();
    if (!this.present) return void this.failIfEmpty(load.url);
    const { hasShown, isParsed } = this.document;
    const hasArrived = this.hasArrived(load);
    if (hasArrived && hasShown) return;
    if (hasArrived && isParsed && !(this.page.isInSight() && this.page.isAlone()))
      return void this.failIfEmpty(load.url);
    this.page.abort();
    this.fail('net::ERR_TIMED_OUT');
  }

  /** Fails a page that has loaded but shows nothing, such as an application whose script or data never comes. */
  private async failIfEmpty(url: string): Promise<void> {
    const { document, turn } = this;
    const isBare = (): boolean => turn === this.turn && !document.hasShown && this.page.isAlone();
    if (!isBare()) return;
    // The page may have something to show that is not painted yet, since the window has only just come into sight.
    const hasContent = await this.page.evaluate(HAS_CONTENT).catch(() => true);
    if (hasContent || !isBare()) return;
    if (this.present) this.page.abort();
    this.refuse(url, 'net::ERR_TIMED_OUT');
  }

  private fail(text: string): void {
    const { url: asked, caller } = this.present!;
    const url = (!this.document.isTold && this.document.unreachable) || asked;
    caller?.fail(new Error(`${text} (${url})`));
    this.end(() => this.page.emit('load-failed', { code: failureCode(text), text, url, isMainFrame: true }));
  }
}
