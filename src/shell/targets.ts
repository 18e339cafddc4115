import type { Notice, Pipe } from './browser/pipe';
import { Documents } from './documents';
import { TELL_FAILURE } from './inBrowser/frameFailures';
import { BINDING, isEntitled, nameOfBlank } from './inBrowser/protocol';
import type { Page } from './pages/page';

/** How the browser writes the origin of a document that has none, as its error page. */
const NO_ORIGIN = '://';

/**
 * Finds the browser's target of each frame and prepares every document in it: binding and bootstrap scripts are in
 * place before the first script of the page runs, in frames of other sites too.
 */
export class Targets {
  readonly documents: Documents;
  /** Which page a protocol session speaks for; frames of other sites and workers have sessions of their own. */
  private readonly pages = new Map<string, Page>();
  private readonly awaited = new Map<string, (targetId: string) => void>();
  private readonly byTarget = new Map<string, Page>();
  /** Of all these pages together. */
  private hosts: string[] = [];
  private readonly wanted: ((session: string) => Promise<unknown>)[] = [];

  constructor(private readonly pipe: Pipe) {
    this.documents = new Documents(pipe);
    const { documents } = this;
    const found = ({ targetInfo }: Notice<'Target.targetCreated'>): void => {
      const { targetId, type, url } = targetInfo;
      const name = nameOfBlank(url);
      const waiting = name === undefined ? undefined : this.awaited.get(name);
      if (!waiting) return;
      // A frame is announced under other types first, and can be used once it has its own. With many frames at once the
      // browser does not say when that is.
      if (type !== 'webview') {
        setTimeout(() => void pipe.send('Target.getTargetInfo', { targetId }).then(found, () => {}), 20);
        return;
      }
      this.awaited.delete(name!);
      waiting(targetId);
    };
    pipe.on('Target.targetCreated', found);
    pipe.on('Target.targetInfoChanged', found);
    pipe.on('Target.targetCrashed', ({ targetId, status, errorCode }) => {
      this.byTarget.get(targetId)?.crashed(status, errorCode);
    });
    pipe.on('Target.attachedToTarget', ({ sessionId, targetInfo, waitingForDebugger }, parent) => {
      const page = this.pages.get(parent);
      if (page) void this.adopt(page, sessionId, targetInfo.type, waitingForDebugger);
    });
    pipe.on('Target.detachedFromTarget', ({ sessionId }) => this.forget(sessionId));

    pipe.on('Runtime.executionContextCreated', ({ context }, session) => {
      const page = this.pages.get(session);
      const data = context.auxData as { isDefault?: boolean; frameId?: string } | undefined;
      if (!page || !data?.isDefault || !data.frameId) return;
      const isTop = data.frameId === page.targetId;
      const { id, uniqueId, origin } = context;
      documents.add({ page, session, context: id, uniqueContextId: uniqueId, frameId: data.frameId, origin, isTop });
      // The browser's own error page may be there before any bootstrap script could run in it.
      if (!isTop && origin === NO_ORIGIN)
        pipe.tell('Runtime.evaluate', { expression: TELL_FAILURE, uniqueContextId: uniqueId }, session);
    });
    pipe.on('Runtime.executionContextDestroyed', ({ executionContextId }, session) =>
      documents.removeContext(session, executionContextId),
    );
    pipe.on('Runtime.executionContextsCleared', (_, session) => documents.removeSession(session));

    /** The page, when the frame is its top one. */
    const top = (session: string, frameId: string): Page | undefined => {
      const page = this.pages.get(session);
      return page?.targetId === frameId ? page : undefined;
    };
    const setUrl = (session: string, frameId: string, url: string): void => {
      const page = this.pages.get(session);
      if (page) documents.setUrl(page, frameId, url);
    };
    pipe.on('Page.frameNavigated', ({ frame }, session) => {
      setUrl(session, frame.id, frame.url + (frame.urlFragment ?? ''));
      top(session, frame.id)?.navigated(frame);
    });
    pipe.on('Page.navigatedWithinDocument', ({ frameId, url }, session) => {
      setUrl(session, frameId, url);
      top(session, frameId)?.movedWithin(url);
    });
    pipe.on('Page.frameDetached', ({ frameId, reason }) => {
      if (reason === 'remove') documents.removeFrame(frameId);
    });
    pipe.on('Page.frameStartedNavigating', ({ frameId, navigationType, loaderId, url }, session) => {
      if (!/sameDocument/i.test(navigationType)) top(session, frameId)?.navigationStarted(loaderId, url);
    });
    pipe.on('Page.frameStoppedLoading', ({ frameId }, session) => top(session, frameId)?.loads.stopped());
    // While a picture still loads, nothing else tells that a navigation has ended without a document.
    pipe.on('Network.loadingFailed', ({ requestId }, session) => this.topSession(session)?.loads.notComing(requestId));
    pipe.on('Network.responseReceived', ({ type, frameId = '', response }, session) => {
      if (type === 'Document') top(session, frameId)?.loads.answered(response);
    });
    pipe.on('Page.domContentEventFired', (_, session) => this.topSession(session)?.domReady());
    pipe.on('Page.lifecycleEvent', ({ frameId, name }, session) => {
      if (name === 'firstPaint') top(session, frameId)?.painted();
      if (name === 'firstContentfulPaint') this.pages.get(session)?.loads.shown();
    });
    pipe.on('Runtime.consoleAPICalled', (notice, session) => this.pages.get(session)?.consoleCalled(notice));
    pipe.on('Runtime.exceptionThrown', ({ exceptionDetails }, session) =>
      this.pages.get(session)?.scriptFailed(exceptionDetails),
    );
  }

  /** Ends when the frame of that name has its target. Ask before the frame is made. */
  find(name: string): Promise<string> {
    return new Promise((done) => this.awaited.set(name, done));
  }

  async attach(page: Page, targetId: string): Promise<string> {
    this.byTarget.set(targetId, page);
    this.gatherHosts();
    const { sessionId } = await this.pipe.send('Target.attachToTarget', { targetId, flatten: true });
    await this.prepare(page, sessionId, true);
    return sessionId;
  }

  /** Gives a command to every page, frame and worker: to those that are there, and to the others before they begin. */
  everywhere(command: (session: string) => Promise<unknown>): void {
    this.wanted.push(command);
    for (const session of this.pages.keys()) command(session).catch(() => {});
  }

  /** The page whose frame, or whose frame's frame, it is. */
  pageOfFrame(frameId: string | undefined): Page | undefined {
    if (frameId === undefined) return undefined;
    return this.byTarget.get(frameId) ?? this.documents.ofFrame(frameId)?.page;
  }

  /** The page that a session of its own, of one of its frames or of a worker belongs to. */
  pageOfSession(session: string): Page | undefined {
    return this.pages.get(session);
  }

  /** Whether any page lets documents of this address speak to the client; for what belongs to no page by itself. */
  isEntitled(url: string): boolean {
    return isEntitled(url, this.hosts);
  }

  drop(page: Page): void {
    this.byTarget.delete(page.targetId);
    this.gatherHosts();
    for (const [session, owner] of [...this.pages]) if (owner === page) this.forget(session);
    this.documents.removeUrls(page);
  }

  private gatherHosts(): void {
    this.hosts = [...new Set([...this.byTarget.values()].flatMap(({ hosts }) => hosts))];
  }

  private topSession(session: string): Page | undefined {
    const page = this.pages.get(session);
    return page?.session === session ? page : undefined;
  }

  /** A frame of another site or a worker inside a page: held at its start until it is prepared. */
  private async adopt(page: Page, session: string, type: string, held: boolean): Promise<void> {
    const isFrame = type === 'iframe' || type === 'webview' || type === 'page';
    const prepared = this.prepare(page, session, isFrame).catch(() => {});
    // A service worker is held before it has a thread, and answers nothing until it is let go.
    if (type !== 'service_worker') await prepared;
    if (held) this.pipe.tell('Runtime.runIfWaitingForDebugger', undefined, session);
  }

  private async prepare(page: Page, session: string, isFrame: boolean): Promise<void> {
    this.pages.set(session, page);
    const { pipe } = this;
    const steps: Promise<unknown>[] = [
      pipe.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true }, session),
      ...this.wanted.map((command) => command(session)),
    ];
    if (isFrame) {
      steps.push(
        pipe.send('Page.enable', {}, session),
        pipe.send('Page.setLifecycleEventsEnabled', { enabled: true }, session),
        // The client's synchronous calls must pass a page's own content policy.
        pipe.send('Page.setBypassCSP', { enabled: true }, session),
        pipe.send('Runtime.enable', undefined, session),
        pipe.send('Runtime.addBinding', { name: BINDING }, session),
        pipe.send('Page.addScriptToEvaluateOnNewDocument', { source: page.bootstrap }, session),
      );
    }
    // A worker knows no frames; what it refuses must not keep the others.
    await Promise.allSettled(steps);
  }

  private forget(session: string): void {
    this.pages.delete(session);
    this.documents.removeSession(session);
    this.pipe.endSession(session);
  }
}
