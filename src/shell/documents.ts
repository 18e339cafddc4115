import { RECEIVER } from './inBrowser/protocol';
import type { ToPage } from './inBrowser/protocol';
import { pack } from './inBrowser/wire';
import { fitsInCommand, type Pipe } from './browser/pipe';
import { complain } from './faults';
import type { Page } from './pages/page';
import { has, type Standing } from './rights';
import type { Unsubscribe } from './types';

/** The origin that the browser gives to documents without one, such as its error page. */
export const NO_ORIGIN = '://';

/** A document that a frame holds now, as the browser describes it. */
export interface PageDocument extends Standing {
  page: Page;
  session: string;
  /** Its number in the browser's notices. Each process counts anew, so the next document may have the same one. */
  context: number;
  /** Its name in commands, so that a late command never reaches the frame's next document, perhaps a stranger's. */
  uniqueContextId: string;
  frameId: string;
  /** The navigation that has brought the document. Blank ones may have come without one. */
  loader?: string;
  origin: string;
}

/**
 * How many messages of one turn of the event loop get a call each. A call into a page costs far more than its message,
 * so when there are more, the rest travels in bundles, in the same order.
 */
const SINGLE_MESSAGES = 16;
/** A bundle is sent at either limit, so that the page begins sooner and no command is too large for the browser. */
const FULL_BUNDLE = { messages: 250, characters: 1_000_000 };

/** How long after the end of a document its last requests may still arrive. */
const LINGERS_MS = 3000;

/** Knows which document has sent a message or a request. All of this comes from the browser alone. */
export class Documents {
  private readonly byContext = new Map<string, PageDocument>();
  private readonly byFrame = new Map<string, PageDocument>();
  /**
   * What a frame held when the browser reported a document there without a navigation. That may be an old document which
   * the browser reports late, and the frame still holds the other one.
   */
  private readonly covered = new WeakMap<PageDocument, PageDocument>();
  /** Addresses by frame, since an address may be known before its document is. */
  private readonly urls = new Map<string, { page: Page; url: string }>();
  /** Documents that have just ended, the oldest first. */
  private past: { document: PageDocument; until: number }[] = [];
  /** Functions to call when a document is gone. */
  private readonly ends = new WeakMap<PageDocument, Set<() => void>>();
  private readonly flood = new Map<PageDocument, { texts: string[]; characters: number }>();
  private toldThisTurn = 0;

  constructor(private readonly pipe: Pipe) {}

  add(document: PageDocument): void {
    this.ends.set(document, new Set());
    this.byContext.set(`${document.session} ${document.context}`, document);
    const present = this.byFrame.get(document.frameId);
    if (present && document.loader === undefined) this.covered.set(document, present);
    this.byFrame.set(document.frameId, document);
  }

  removeContext(session: string, context: number): void {
    const document = this.byContext.get(`${session} ${context}`);
    if (document) this.forget(document);
  }

  removeSession(session: string): void {
    for (const document of [...this.byContext.values()]) if (document.session === session) this.forget(document);
  }

  removeFrame(frameId: string): void {
    const document = this.byFrame.get(frameId);
    if (document) this.forget(document);
    this.urls.delete(frameId);
  }

  /** Removes the addresses of a page's frames. The browser does not report the frames that end with their page. */
  removeUrls(page: Page): void {
    for (const [frameId, known] of this.urls) if (known.page === page) this.urls.delete(frameId);
  }

  setUrl(page: Page, frameId: string, url: string): void {
    this.urls.set(frameId, { page, url });
  }

  urlOf(frameId: string): string {
    return this.urls.get(frameId)?.url ?? '';
  }

  /** Returns the frame's present document and those that have just ended. Each of them may have sent a request. */
  lately(frameId: string): PageDocument[] {
    const present = this.byFrame.get(frameId);
    const ended = this.justEnded().filter((document) => document.frameId === frameId);
    return present ? [present, ...ended] : ended;
  }

  /** Whether there is a document of this origin that a stranger has brought, or was a moment ago. */
  hasBrought(origin: string): boolean {
    const all = [...this.byFrame.values(), ...this.justEnded()];
    return all.some((document) => document.isBrought && document.origin === origin);
  }

  ofContext(session: string, context: number): PageDocument | undefined {
    return this.byContext.get(`${session} ${context}`);
  }

  ofFrame(frameId: string | undefined): PageDocument | undefined {
    return frameId === undefined ? undefined : this.byFrame.get(frameId);
  }

  /** Returns a session's documents. They belong to one page, and all have the same origin. */
  ofSession(session: string): PageDocument[] {
    return [...this.byFrame.values()].filter((document) => document.session === session);
  }

  ofPage(page: Page): PageDocument[] {
    return [...this.byFrame.values()].filter((document) => document.page === page);
  }

  /**
   * Whether the document has the messenger. It gets it by its origin alone. If a stranger has brought it, all that it
   * asks is refused.
   */
  hasMessenger = ({ kind, isSandboxed }: PageDocument): boolean => !isSandboxed && has(kind, 'call');

  onGone(document: PageDocument, end: () => void): Unsubscribe {
    const ends = this.ends.get(document);
    if (ends) ends.add(end);
    else end();
    return () => void ends?.delete(end);
  }

  /** Sends a message to a document. If the document is gone or has no messenger, nothing is sent. */
  tell(document: PageDocument, message: ToPage): void {
    if (this.ofContext(document.session, document.context) !== document || !this.hasMessenger(document)) return;
    let text = pack(message);
    if (!fitsInCommand(text)) {
      const error = new Error('the answer is too large for a page');
      if (message[0] !== 'message') throw error;
      // Somebody in the page may wait for this message, and so learns why it does not come.
      const [, channel, [, ...more]] = message;
      text = pack(['message', channel, [error, ...more]]);
      if (!fitsInCommand(text)) return;
    }
    if (this.toldThisTurn++ === 0) setImmediate(() => this.endTurn());
    if (message[0] !== 'message' || this.toldThisTurn <= SINGLE_MESSAGES) return this.hand(document, [text]);
    const bundle = this.flood.get(document) ?? { texts: [], characters: 0 };
    this.flood.set(document, bundle);
    bundle.texts.push(text);
    bundle.characters += text.length;
    if (bundle.texts.length >= FULL_BUNDLE.messages || bundle.characters >= FULL_BUNDLE.characters) this.handFlood();
    else this.pipe.beforeNextCommand(() => this.handFlood());
  }

  private endTurn(): void {
    this.toldThisTurn = 0;
    this.handFlood();
  }

  private handFlood(): void {
    const bundles = [...this.flood];
    this.flood.clear();
    for (const [document, { texts }] of bundles) this.hand(document, texts);
  }

  private hand(document: PageDocument, texts: string[]): void {
    this.pipe.tell(
      'Runtime.callFunctionOn',
      {
        functionDeclaration: `function (texts) { for (const text of texts) globalThis.${RECEIVER}?.(text); }`,
        arguments: [{ value: texts }],
        uniqueContextId: document.uniqueContextId,
        silent: true,
      },
      document.session,
    );
  }

  private justEnded(): PageDocument[] {
    const now = performance.now();
    return this.past.flatMap(({ document, until }) => (until > now ? [document] : []));
  }

  private forget(document: PageDocument): void {
    this.byContext.delete(`${document.session} ${document.context}`);
    if (this.byFrame.get(document.frameId) === document) {
      const covered = this.covered.get(document);
      const isThere = covered && this.ofContext(covered.session, covered.context) === covered;
      if (isThere) this.byFrame.set(document.frameId, covered);
      else this.byFrame.delete(document.frameId);
    }
    const now = performance.now();
    this.past = [...this.past.filter(({ until }) => until > now), { document, until: now + LINGERS_MS }];
    const ends = this.ends.get(document) ?? [];
    this.ends.delete(document);
    for (const end of ends) {
      try {
        end();
      } catch (error) {
        // The other functions must still be called, and the page's other documents must still be forgotten.
        complain(`end of a document of page ${document.page.id}`, error);
      }
    }
  }
}
