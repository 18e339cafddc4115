import { setTimeout as pause } from 'node:timers/promises';
import type { Pipe } from '../browser/pipe';
import type { Documents, PageDocument } from '../documents';
import type { Messages } from '../messages';
import { Fetches } from './fetches';
import type { Page } from './page';

/** No page can delay its end for longer than this. */
const LONGEST_MS = 3000;
/** How long a page may wait for answers in that time. The rest is for its remaining events. */
const ANSWERS_MS = 2000;

/**
 * Scripts that run in a document before it ends, in this order. The first does nothing: it gives the document time to
 * act on messages that are still on their way to it.
 */
const STEPS = [
  '',
  `const event = document.createEvent('BeforeUnloadEvent');
   event.initEvent('beforeunload', false, true);
   dispatchEvent(event);`,
  `dispatchEvent(new PageTransitionEvent('pagehide'));
   dispatchEvent(new Event('unload'));`,
];

/**
 * Runs the closing events of pages before they end. When a frame is removed, the browser raises no "beforeunload", and
 * a document that the browser unloads can make no synchronous calls and gets no answers. So the events are raised here,
 * while the page still lives and everything in it works. The page cannot refuse to close.
 */
export class Farewells {
  /** Frames that are navigating. Until then the browser holds back all commands for the present document. */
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

  /** Resolves when the page has nothing more to ask, or when its time is over. Never rejects. */
  async hear(page: Page): Promise<void> {
    const documents = this.documents.ofPage(page).filter((document) => this.documents.hasMessenger(document));
    const stay = (): void => {
      if (documents.some(({ frameId }) => this.waiting.has(frameId)))
        this.pipe.tell('Page.stopLoading', undefined, page.session);
    };
    const listeners = [
      this.pipe.on('Page.frameStartedNavigating', stay),
      // A page that crashes now would never answer its commands.
      this.pipe.on('Target.targetCrashed', ({ targetId }) => {
        if (targetId === page.targetId) for (const { session } of documents) this.pipe.endSession(session);
      }),
    ];
    stay();
    const noMoreAnswers = pause(ANSWERS_MS, true, { ref: false });
    await Promise.race([
      // Side by side, so that a hanging document delays no other. One that has gone meanwhile needs nothing more.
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
      // An answer, from the client or a server, may lead to the next request: save first, for example, and then leave.
      for (let open = unanswered(); open.length > 0; open = unanswered()) {
        const isLate = await Promise.race([noMoreAnswers, Promise.all(open).then(() => false)]);
        if (isLate) break;
        await this.run(document, '');
      }
    }
  }

  /** Resolves after everything that the document sends until its next turn has arrived: both come the same way. */
  private async run({ page, uniqueContextId, session }: PageDocument, code: string): Promise<void> {
    const functionDeclaration = `function () { ${code} return new Promise((done) => setTimeout(done)); }`;
    await this.pipe.send(
      'Runtime.callFunctionOn',
      { functionDeclaration, uniqueContextId, awaitPromise: true },
      session,
    );
    await this.messages.taken(page);
  }
}
