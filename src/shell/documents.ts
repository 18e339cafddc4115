import { RECEIVER, isEntitled } from './inBrowser/protocol';
import type { ToPage } from './inBrowser/protocol';
import { pack } from './inBrowser/wire';
import type { Pipe } from './browser/pipe';
import type { Page } from './pages/page';

/** A document that a frame holds now, as the browser describes it. */
export interface PageDocument {
  page: Page;
  session: string;
  context: number;
  frameId: string;
  origin: string;
  isTop: boolean;
}

/** Which document lies behind a message or a request: known from the browser alone. */
export class Documents {
  private readonly byContext = new Map<string, PageDocument>();
  private readonly byFrame = new Map<string, PageDocument>();
  private readonly urls = new Map<string, string>();

  constructor(private readonly pipe: Pipe) {}

  add(document: PageDocument): void {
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

  setUrl(frameId: string, url: string): void {
    this.urls.set(frameId, url);
  }

  urlOf(frameId: string): string {
    return this.urls.get(frameId) ?? '';
  }

  ofContext(session: string, context: number): PageDocument | undefined {
    return this.byContext.get(`${session} ${context}`);
  }

  ofFrame(frameId: string | undefined): PageDocument | undefined {
    return frameId === undefined ? undefined : this.byFrame.get(frameId);
  }

  ofPage(page: Page): PageDocument[] {
    return [...this.byFrame.values()].filter((document) => document.page === page);
  }

  isEntitled(document: PageDocument): boolean {
    return isEntitled(document.origin, document.page.hosts);
  }

  /** Hands a message to the document; one that is gone, or that may not hear the client, gets nothing. */
  tell(document: PageDocument, message: ToPage): void {
    if (this.ofContext(document.session, document.context) !== document || !this.isEntitled(document)) return;
    this.pipe.tell(
      'Runtime.callFunctionOn',
      {
        functionDeclaration: `function (text) { globalThis.${RECEIVER}?.(text); }`,
        arguments: [{ value: pack(message) }],
        executionContextId: document.context,
        silent: true,
      },
      document.session,
    );
  }

  private forget(document: PageDocument): void {
    this.byContext.delete(`${document.session} ${document.context}`);
    if (this.byFrame.get(document.frameId) === document) this.byFrame.delete(document.frameId);
  }
}
