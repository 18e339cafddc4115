import type { Protocol } from 'devtools-protocol';
import { HANGS_AFTER_MS } from './browser/patience';
import { BrowserGone, type Pipe } from './browser/pipe';
import { Documents, NO_ORIGIN } from './documents';
import { TELL_FAILURE } from './inBrowser/frameFailures';
import { BINDING, nameOfBlank } from './inBrowser/protocol';
import { keepFromConsole } from './inBrowser/quietConsole';
import { guardScript } from './pages/bootstrap';
import { Leads } from './pages/leads';
import type { Page } from './pages/page';
import { type Hosts, has, isOfSchool, kindOf, may } from './rights';
import { NOTHING_KEPT } from './session/notices';

type TargetInfo = Protocol.Target.TargetInfo;

/** The browser does not hold a sandboxed frame with this address. When it reports the frame, the document is there. */
const SRCDOC = 'about:srcdoc';

/** What may be in tabs: the documents of windows, the developer tools and the print preview. Pages lie in frames. */
const OWN_TABS = /^(isolated-app:|devtools:|chrome:\/\/print\/|about:|$)/;

/**
 * Finds the browser's target of each frame and prepares every document in it: binding and bootstrap scripts are in
 * place before the first script of the page runs, in frames of other sites too.
 */
export class Targets {
  readonly documents: Documents;
  readonly leads: Leads;
  /** Which page a protocol session speaks for; frames of other sites and workers have sessions of their own. */
  private readonly pages = new Map<string, Page>();
  /** The sessions of pages that are being prepared, by target. */
  private readonly beginning = new Map<string, string>();
  /** The targets whose process ended before they had a page. */
  private readonly ended = new Set<string>();
  private readonly byTarget = new Map<string, Page>();
  /** The hosts of all these pages together, for requests that belong to no page. */
  hosts: Hosts = { hosts: [], serviceHosts: [] };

  constructor(private readonly pipe: Pipe) {
    this.documents = new Documents(pipe);
    this.leads = new Leads(pipe, this.documents, (session) => this.pages.get(session));
    const { documents, leads } = this;
    pipe.on('Target.targetCrashed', ({ targetId, status, errorCode }) => {
      const page = this.byTarget.get(targetId);
      if (page?.session) return page.crashed(status, errorCode);
      this.endedEarly(targetId);
    });
    pipe.on('Target.targetDestroyed', ({ targetId }) => this.ended.delete(targetId));
    // Until the document of a first window listens to keys, the browser answers to its own, and Ctrl+H opens its history.
    const closeForeign = ({ targetInfo: { type, url, targetId } }: { targetInfo: TargetInfo }): void => {
      if (type === 'page' && !OWN_TABS.test(url)) pipe.tell('Target.closeTarget', { targetId });
    };
    pipe.on('Target.targetCreated', closeForeign);
    pipe.on('Target.targetInfoChanged', closeForeign);
    pipe.on('Target.attachedToTarget', ({ sessionId, targetInfo, waitingForDebugger }, parent) => {
      const page = this.pages.get(parent);
      if (page) void this.adopt(page, sessionId, targetInfo, waitingForDebugger, parent === page.session);
    });
    pipe.on('Target.detachedFromTarget', ({ sessionId }) => this.forget(sessionId));

    pipe.on('Runtime.executionContextCreated', ({ context }, session) => {
      const page = this.pages.get(session);
      const data = context.auxData as { isDefault?: boolean; frameId?: string } | undefined;
      if (!page || !data?.isDefault || !data.frameId) return;
      const { frameId } = data;
      const isTop = frameId === page.targetId;
      const { id, uniqueId, origin } = context;
      const hasOrigin = origin !== NO_ORIGIN;
      // Without an origin, only the address tells whose the document is.
      const kind = kindOf(hasOrigin ? origin : documents.urlOf(frameId), page);
      const standing = { kind, isTop, isBrought: leads.isBrought(page, frameId), isSandboxed: !hasOrigin };
      const loader = leads.loaderOf(frameId, session);
      documents.add({ page, session, context: id, uniqueContextId: uniqueId, frameId, loader, origin, ...standing });
      // A bootstrap script may have come too late for the browser's own error page.
      if (!isTop && origin === NO_ORIGIN)
        pipe.tell('Runtime.evaluate', { expression: TELL_FAILURE, uniqueContextId: uniqueId }, session);
    });
    pipe.on('Runtime.executionContextDestroyed', ({ executionContextId }, session) =>
      documents.removeContext(session, executionContextId),
    );
    pipe.on('Runtime.executionContextsCleared', (_, session) => documents.removeSession(session));

    /** Returns the page if the frame is its top frame. */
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
    // If a picture still loads, only this tells that a navigation has ended without a document.
    pipe.on('Network.loadingFailed', ({ requestId }, session) => this.topSession(session)?.loads.notComing(requestId));
    pipe.on('Network.responseReceived', ({ type, frameId = '', response }, session) => {
      if (type === 'Document') top(session, frameId)?.loads.answered(response);
    });
    pipe.on('Page.javascriptDialogOpening', ({ type, frameId }, session) => {
      if (type !== 'beforeunload') this.pages.get(session)?.asking.push(frameId);
    });
    pipe.on('Page.domContentEventFired', (_, session) => this.topSession(session)?.domReady());
    pipe.on('Page.lifecycleEvent', ({ frameId, name }, session) => {
      if (name === 'firstPaint') top(session, frameId)?.painted();
      if (name === 'firstContentfulPaint') this.pages.get(session)?.loads.shown();
    });
    /** Returns the page whose console gets the line. What a document writes that may not call is not for the client. */
    const pageOfLine = (session: string, context = 0): Page | undefined => {
      const document = documents.ofContext(session, context);
      return document && may(document, 'call') ? document.page : undefined;
    };
    pipe.on('Runtime.consoleAPICalled', (notice, session) =>
      pageOfLine(session, notice.executionContextId)?.consoleCalled(notice),
    );
    pipe.on('Runtime.exceptionThrown', ({ exceptionDetails }, session) =>
      pageOfLine(session, exceptionDetails.executionContextId)?.scriptFailed(exceptionDetails),
    );
  }

  /** Returns the target of the frame of that name, whose blank page has loaded. Fails if its process has ended. */
  async find(name: string): Promise<string> {
    const { targetInfos } = await this.pipe.send('Target.getTargets', { filter: [{ type: 'webview' }] });
    // A stranger's page in a view can give itself such an address, too.
    const isFree = (id: string): boolean => !this.byTarget.has(id) && !this.ended.has(id);
    const found = targetInfos.find(({ targetId, url }) => nameOfBlank(url) === name && isFree(targetId));
    if (!found) throw new BrowserGone(`frame ${name} has ended`);
    return found.targetId;
  }

  /** Returns the session of the page's frame. Fails if the frame's process ends before the page can begin. */
  async attach(page: Page, targetId: string): Promise<string> {
    this.byTarget.set(targetId, page);
    this.gatherHosts();
    const { sessionId } = await this.pipe.send('Target.attachToTarget', { targetId, flatten: true });
    this.beginning.set(targetId, sessionId);
    // A process that hangs counts as ended.
    const late = setTimeout(() => this.endedEarly(targetId), HANGS_AFTER_MS).unref();
    if (!this.ended.has(targetId)) await this.prepare(page, sessionId, true);
    clearTimeout(late);
    this.beginning.delete(targetId);
    if (!this.ended.has(targetId)) return sessionId;
    this.byTarget.delete(targetId);
    throw new BrowserGone(`frame ${page.name} has ended`);
  }

  /** Returns the page to which a frame belongs, however deep the frame lies. */
  pageOfFrame(frameId: string | undefined): Page | undefined {
    if (frameId === undefined) return undefined;
    return this.byTarget.get(frameId) ?? this.documents.ofFrame(frameId)?.page;
  }

  /**
   * Whether the frame's process has ended before the frame had a page. The browser crashes if such a frame still gets
   * its first document.
   */
  hasEnded = (frameId = ''): boolean => this.ended.has(frameId);

  /** Returns a session's page. Pages, frames of other sites and workers have sessions of their own. */
  pageOfSession(session: string): Page | undefined {
    return this.pages.get(session);
  }

  /** Whether an address belongs to the school, so that requests to it carry the pupil's login. */
  isSchool = (url: string): boolean => isOfSchool(kindOf(url, this.hosts));

  drop(page: Page): void {
    this.byTarget.delete(page.targetId);
    this.gatherHosts();
    for (const [session, owner] of [...this.pages]) if (owner === page) this.forget(session);
    this.documents.removeUrls(page);
    this.leads.forget(page.targetId);
  }

  /** The frame's process has ended before the frame had a page. */
  private endedEarly(targetId: string): void {
    this.ended.add(targetId);
    this.forget(this.beginning.get(targetId) ?? '');
  }

  private gatherHosts(): void {
    const pages = [...this.byTarget.values()];
    this.hosts = {
      hosts: [...new Set(pages.flatMap(({ hosts }) => hosts))],
      serviceHosts: [...new Set(pages.flatMap(({ serviceHosts }) => serviceHosts))],
    };
  }

  private topSession(session: string): Page | undefined {
    const page = this.pages.get(session);
    return page?.session === session ? page : undefined;
  }

  /** Prepares a frame of another site or a worker inside a page. The browser holds it at its start until then. */
  private async adopt(
    page: Page,
    session: string,
    { type, url }: TargetInfo,
    held: boolean,
    isOfTop: boolean,
  ): Promise<void> {
    const isFrame = type === 'iframe' || type === 'webview' || type === 'page';
    const prepared = this.prepare(page, session, isFrame, url === SRCDOC).catch(() => {});
    // A worker has a console of its own. If a page has made its script itself, the address tells whose page that is.
    if (type === 'worker' && !isOfTop && !has(kindOf(url.replace(/^blob:/, ''), page), 'fillConsole'))
      this.pipe.tell('Runtime.evaluate', { expression: `(${String(keepFromConsole)})()` }, session);
    // A service worker answers nothing before it is let go, since it has no thread yet.
    if (type !== 'service_worker') await prepared;
    if (held) this.pipe.tell('Runtime.runIfWaitingForDebugger', undefined, session);
  }

  /** `isThere`: the frame has its document already. So the bootstrap script runs at once in that one, too. */
  private async prepare(page: Page, session: string, isFrame: boolean, isThere = false): Promise<void> {
    this.pages.set(session, page);
    const { pipe } = this;
    const steps: Promise<unknown>[] = [
      pipe.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true }, session),
      // Only these notices tell which document has sent a request.
      pipe.send('Network.enable', NOTHING_KEPT, session),
    ];
    if (isFrame) {
      steps.push(
        pipe.send('Page.enable', {}, session),
        pipe.send('Page.setLifecycleEventsEnabled', { enabled: true }, session),
        pipe.send('Runtime.enable', undefined, session),
        pipe.send('Runtime.addBinding', { name: BINDING }, session),
        // In a world of its own this also runs in a sandbox that allows the page no scripts.
        pipe.send('Page.addScriptToEvaluateOnNewDocument', { ...guardScript(page), runImmediately: isThere }, session),
        pipe.send(
          'Page.addScriptToEvaluateOnNewDocument',
          { source: page.bootstrap, runImmediately: isThere },
          session,
        ),
      );
    }
    // Workers refuse some of these commands; the others must still be carried out.
    await Promise.allSettled(steps);
  }

  private forget(session: string): void {
    this.pages.delete(session);
    this.documents.removeSession(session);
    this.pipe.endSession(session);
  }
}
