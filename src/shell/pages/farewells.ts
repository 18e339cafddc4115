import { setTimeout as pause } from 'node:timers/promises';
import type { Pipe } from '../browser/pipe';
import type { Documents, PageDocument } from '../documents';
import type { Messages } from '../messages';
import { Fetches } from './fetches';
import type { Page } from './page';

/** No page holds its end up for longer, whatever it does. */
const LONGEST_MS = 3000;
/** So long it may wait for answers; the rest of the time is for the events that it has not had yet. */
const ANSWERS_MS = 2000;

/** What a document is told, in this order. First nothing: it acts on the messages that are on their way to it. */
const STEPS = [
  '',
  `const event = document.createEvent('BeforeUnloadEvent');
   event.initEvent('beforeunload', false, true);
   dispatchEvent(event);`,
  `dispatchEvent(new PageTransitionEvent('pagehide'));
   dispatchEvent(new Event('unload'));`,
];

/**
 * Lets pages have their say before they end. A frame that is taken away gets no "beforeunload", and a document that the
 * browser unloads can make no synchronous call and gets no answer. So the events are raised here, while the page still
 * lives and can do all that it always can; it cannot refuse.
 */
export class Farewells {
  /** Frames that wait for their next document: until it has come, the browser holds back all that is for the present one. */
  private readonly waiting = new Set<string>();
  private readonly fetches: Fetches;

  constructor(
    private readonly pipe: Pipe,
    private readonly documents: Documents,
    private readonly messages: Messages,
  ) {
    this.fetches = new Fetches(pipe);
    pipe.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
      if (!/sameDocument/i.test(navigationType)) this.waiting.add(frameId);
    });
    pipe.on('Page.frameNavigated', ({ frame }) => this.waiting.delete(frame.id));
    pipe.on('Page.frameStoppedLoading', ({ frameId }) => this.waiting.delete(frameId));
    pipe.on('Page.frameDetached', ({ frameId }) => this.waiting.delete(frameId));
  }

  /** Ends when the page has nothing more to ask, or no more time. Never fails. */
  async hear(page: Page): Promise<void> {
    const documents = this.documents.ofPage(page).filter((document) => this.documents.isEntitled(document));
    const stay = (): void => {
      if (documents.some(({ frameId }) => this.waiting.has(frameId)))
        this.pipe.tell('Page.stopLoading', undefined, page.session);
    };
    const listeners = [
      this.pipe.on('Page.frameStartedNavigating', stay),
      // A page that crashes now would leave its commands unanswered.
      this.pipe.on('Target.targetCrashed', ({ targetId }) => {
        if (targetId === page.targetId) for (const { session } of documents) this.pipe.endSession(session);
      }),
    ];
    stay();
    const noMoreAnswers = pause(ANSWERS_MS, true, { ref: false });
    await Promise.race([
      // Each by itself: one that hangs takes nobody's turn, and one that has gone meanwhile has had its say.
      Promise.allSettled(documents.map((document) => this.hearDocument(document, noMoreAnswers))),
      pause(LONGEST_MS, undefined, { ref: false }),
    ]);
    for (const off of listeners) off();
    this.waiting.delete(page.targetId);
  }

  private async hearDocument(document: PageDocument, noMoreAnswers: Promise<boolean>): Promise<void> {
    const requests = this.messages.requestsOf(document);
    const unanswered = (): Promise<void>[] => [...requests.splice(0), ...this.fetches.of(document.frameId)];
    this.documents.tell(document, ['leaving']);
    for (const step of STEPS) {
      await this.run(document, step);
      // An answer, the client's or a server's, may lead to the next request: save, and then leave.
      for (let open = unanswered(); open.length > 0; open = unanswered()) {
        const isLate = await Promise.race([noMoreAnswers, Promise.all(open).then(() => false)]);
        if (isLate) break;
        await this.run(document, '');
      }
    }
  }

  /** Ends after all that the document has sent until its next turn: both come the same way. */
  private async run({ uniqueContextId, session }: PageDocument, code: string): Promise<void> {
    const functionDeclaration = `function () { ${code} return new Promise((done) => setTimeout(done)); }`;
    await this.pipe.send(
      'Runtime.callFunctionOn',
      { functionDeclaration, uniqueContextId, awaitPromise: true },
      session,
    );
  }
}
