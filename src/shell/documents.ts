import { RECEIVER, isEntitled } from './inBrowser/protocol';
import type { ToPage } from './inBrowser/protocol';
import { pack } from './inBrowser/wire';
import { fitsInCommand, type Pipe } from './browser/pipe';
import { complain } from './faults';
import type { Page } from './pages/page';
import type { Unsubscribe } from './types';

/** The origin that the browser gives to documents without one, such as its error page. */
export const NO_ORIGIN = '://';

/** A document that a frame holds now, as the browser describes it. */
export interface PageDocument {
  page: Page;
  session: string;
  /** Its number in the browser's notices. Each process counts anew, so the next document may have the same one. */
  context: number;
  /** Its name in commands, so that a late command never reaches the frame's next document, perhaps a stranger's. */
  uniqueContextId: string;
  frameId: string;
  origin: string;
  isTop: boolean;
  /** A stranger has brought the document, or one around it. See `pages/leads.ts`. */
  isBrought: boolean;
}

/**
 * How many messages of one turn of the event loop get a call each. A call into a page costs far more than its message,
 * so when there are more, the rest travels in bundles, in the same order.
 */
const SINGLE_MESSAGES = 16;
/** A bundle is sent at either limit, so that the page begins sooner and no command is too large for the browser. */
const FULL_BUNDLE = { messages: 250, characters: 1_000_000 };

const MOST_PAST = 1000;

/** Knows which document has sent a message or a request. All of this comes from the browser alone. */
export class Documents {
  private readonly byContext = new Map<string, PageDocument>();
  private readonly byFrame = new Map<string, PageDocument>();
  /** Addresses by frame, since an address may be known before its document is. */
  private readonly urls = new Map<string, { page: Page; url: string }>();
  /** Origins of the frames' last documents. */
  private readonly past = new Map<string, string>();
  /** Whether a document has the messenger. This is needed for every message and never changes. */
  private readonly reached = new WeakMap<PageDocument, boolean>();
  /** Functions to call when a document is gone. */
  private readonly ends = new WeakMap<PageDocument, Set<() => void>>();
  private readonly flood = new Map<PageDocument, { texts: string[]; characters: number }>();
  private toldThisTurn = 0;

  constructor(private readonly pipe: Pipe) {}

  add(document: PageDocument): void {
    this.ends.set(document, new Set());
    this.byContext.set(`${document.session} ${document.context}`, document);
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

  /** The last origin of a frame that is gone. Its last requests may still arrive. */
  lastOrigin(frameId: string): string {
    return (!this.urls.has(frameId) && this.past.get(frameId)) || '';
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

  /** Whether the document's host is one of those whose documents get the messenger. */
  hasMessenger(document: PageDocument): boolean {
    let known = this.reached.get(document);
    if (known === undefined) this.reached.set(document, (known = isEntitled(document.origin, document.page.hosts)));
    return known;
  }

  /** Whether the document may speak to the client. If it only has the messenger, all that it asks is refused. */
  mayCall = (document: PageDocument): boolean => !document.isBrought && this.hasMessenger(document);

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

  private forget(document: PageDocument): void {
    this.byContext.delete(`${document.session} ${document.context}`);
    if (this.byFrame.get(document.frameId) === document) this.byFrame.delete(document.frameId);
    this.past.delete(document.frameId);
    if (this.past.size >= MOST_PAST) this.past.delete(this.past.keys().next().value!);
    this.past.set(document.frameId, document.origin);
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
