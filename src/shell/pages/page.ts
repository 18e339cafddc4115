import { fileURLToPath } from 'node:url';
import type { Protocol } from 'devtools-protocol';
import type { Notice, Pipe } from '../browser/pipe';
import { Emitter } from '../events';
import type { DragRegion } from '../inBrowser/protocol';
import type { Targets } from '../targets';
import type { CaptureOptions, ConsoleLine, HostPage, PageEvents, PageOptions } from '../types';
import { takePicture } from '../windows/pictures';
import type { Window } from '../windows/window';
import { bootstrapText } from './bootstrap';
import { consoleLine, exceptionLine } from './console';
import { failureCode } from './failures';
import type { Farewells } from './farewells';
import { Styles } from './styles';

export interface PageServices {
  pipe: Pipe;
  targets: Targets;
  farewells: Farewells;
  /** The address that pages are given for a local file. */
  fileUrl(path: string, search?: string): string;
  /** What the browser says of itself unless a page is told otherwise. */
  userAgent(): string;
  pidOf(page: Page): Promise<number>;
  /** Runs before the first address is loaded. */
  attached(page: Page): Promise<void>;
}

let lastId = 0;

/** A navigation that gave way to another one is no failure. */
const isAborted = (text: string): boolean => text === 'net::ERR_ABORTED';

export class Page extends Emitter<PageEvents> implements HostPage {
  readonly id = ++lastId;
  readonly name = `page-${this.id}`;
  readonly hosts: string[];
  readonly bootstrap: string;
  targetId = '';
  session = '';
  dragRegions: DragRegion[] = [];

  private address = '';
  private heading = '';
  private loading = false;
  /** The browser has begun with the load that counts; what it says of earlier ones is old news. */
  private begun = false;
  private failure: { text: string; url: string } | null = null;
  private gone = false;
  /** Its process has ended; a new load gives it another. */
  private dead = false;
  private agent: string;
  private zoomFactor = 1;
  private tools = false;
  private toolsTarget: Promise<string> | undefined;
  private readonly styles: Styles;
  private ready: Promise<void>;
  private markReady!: () => void;

  constructor(
    readonly window: Window,
    private readonly services: PageServices,
    options: PageOptions,
    isGround: boolean,
  ) {
    super();
    this.hosts = options.hosts ?? [];
    this.bootstrap = bootstrapText(options, {
      hosts: this.hosts,
      windowId: window.id,
      pageId: this.id,
      drag: isGround,
    });
    this.agent = options.userAgent ?? services.userAgent();
    this.ready = new Promise((done) => (this.markReady = done));
    this.styles = new Styles((expression, args) => this.callInPage(expression, args));
  }

  /** The frame exists: find its target and put everything in place. From here on the page can be used. */
  async begin(targetId: string): Promise<void> {
    this.targetId = targetId;
    this.session = await this.services.targets.attach(this, targetId);
    if (this.gone) return this.services.targets.drop(this);
    if (this.agent !== this.services.userAgent()) this.sendUserAgent();
    await this.services.attached(this);
    this.markReady();
  }

  url = (): string => this.address;
  title = (): string => this.heading;
  isLoading = (): boolean => this.loading;
  isDestroyed = (): boolean => this.gone;
  isUsable = (): boolean => this.session !== '' && !this.gone && !this.dead;
  userAgent = (): string => this.agent;
  zoom = (): number => this.zoomFactor;
  toolsOpen = (): boolean => this.tools;
  pid = (): Promise<number> => (this.gone ? Promise.resolve(0) : this.services.pidOf(this));

  async load(url: string, options: { headers?: Record<string, string> } = {}): Promise<void> {
    this.loading = true;
    this.begun = false;
    this.failure = null;
    this.address = url;
    await this.ready;
    if (this.gone) return;
    const { pipe } = this.services;
    if (options.headers) {
      await pipe.send('Network.setExtraHTTPHeaders', { headers: options.headers }, this.session);
    }
    const stopped = this.next('load-stopped');
    const answer = await pipe.send('Page.navigate', { url }, this.session).catch((error: Error) => {
      this.loading = false;
      throw error;
    });
    if (options.headers) pipe.tell('Network.setExtraHTTPHeaders', { headers: {} }, this.session);
    if (answer.isDownload || !answer.loaderId) {
      // Within the same document, or no document at all: nothing is going to load.
      this.loading = false;
      this.emit('load-stopped');
      return;
    }
    if (answer.errorText && !isAborted(answer.errorText)) this.failure = { text: answer.errorText, url };
    await Promise.race([stopped, this.next('destroyed')]);
    if (answer.errorText && !isAborted(answer.errorText)) throw new Error(`${answer.errorText} (${url})`);
  }

  loadFile(path: string, options: { search?: string } = {}): Promise<void> {
    const plain = path.startsWith('file:') ? fileURLToPath(path) : path;
    return this.load(this.services.fileUrl(plain, options.search));
  }

  reload(): void {
    this.loading = true;
    this.whenReady(() => this.window.shell('reload', this.name));
  }

  stop(): void {
    this.whenReady(() => this.window.shell('stop', this.name));
  }

  async run(code: string, options: { userGesture?: boolean } = {}): Promise<unknown> {
    await this.ready;
    if (this.loading) await Promise.race([this.next('load-stopped'), this.next('destroyed')]);
    return this.evaluate(code, options.userGesture ?? false);
  }

  /** Runs now, whatever the page is loading. */
  async evaluate(expression: string, userGesture = false): Promise<unknown> {
    await this.ready;
    if (this.gone) throw new Error('the page is gone');
    const { result, exceptionDetails } = await this.services.pipe.send(
      'Runtime.evaluate',
      { expression, userGesture, returnByValue: true, awaitPromise: true },
      this.session,
    );
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  insertStyle = (css: string): Promise<string> => this.styles.insert(css);
  removeStyle = (key: string): Promise<void> => this.styles.remove(key);

  async capture(options: CaptureOptions = {}): Promise<Buffer> {
    await this.ready;
    if (!this.isUsable()) throw new Error('the page is gone');
    this.window.shell('draw', this.name, true);
    return takePicture(this.services.pipe, this.window, this.session, options).finally(() =>
      this.window.shell('draw', this.name, false),
    );
  }

  setUserAgent(userAgent: string): void {
    if (userAgent === this.agent) return;
    this.agent = userAgent;
    this.whenReady(() => this.sendUserAgent());
  }

  setZoom(factor: number): void {
    this.zoomFactor = factor;
    this.whenReady(() => this.window.shell('zoom', this.name, factor));
  }

  setPinchLimits(min: number, max: number): void {
    // Without a touch screen a page is never pinched; a page that may not be is told so.
    const touch = min !== max;
    this.whenReady(() =>
      this.services.pipe.tell('Emulation.setTouchEmulationEnabled', { enabled: touch }, this.session),
    );
  }

  setMuted(muted: boolean): void {
    this.whenReady(() => this.window.shell('mute', this.name, muted));
  }

  openTools(): void {
    if (this.tools) return;
    this.tools = true;
    this.whenReady(() => {
      this.toolsTarget = this.services.pipe
        .send('Target.openDevTools', { targetId: this.targetId })
        .then(({ targetId }) => targetId);
      // Without a display the browser has none to show.
      this.toolsTarget.catch(() => {});
    });
  }

  closeTools(): void {
    this.tools = false;
    this.toolsTarget?.then((targetId) => this.services.pipe.tell('Target.closeTarget', { targetId })).catch(() => {});
  }

  send(channel: string, ...args: unknown[]): void {
    const { documents } = this.services.targets;
    const document = documents.ofFrame(this.targetId);
    if (document) documents.tell(document, ['message', channel, args]);
  }

  /** For callers the page is gone at once; until this ends it still gets messages and is heard. */
  async destroy(): Promise<void> {
    if (this.gone) return;
    const hasSay = this.isUsable();
    this.gone = true;
    this.markReady();
    if (hasSay) await this.services.farewells.hear(this);
    this.loading = false;
    this.services.targets.drop(this);
    this.emit('destroyed');
  }

  // --- what the browser says of the page -------------------------------------------------------------------------------

  navigationStarted(): void {
    this.begun = true;
  }

  loadStarted(): void {
    this.loading = true;
    this.begun = true;
    this.emit('load-started');
  }

  navigated(frame: Protocol.Page.Frame): void {
    const url = frame.unreachableUrl ?? frame.url + (frame.urlFragment ?? '');
    if (url.startsWith('about:blank#page-')) return;
    this.dead = false;
    this.address = url;
    // Only another document ends a failure: the browser's error page may tell late that it begins to load.
    if (frame.unreachableUrl) this.failure ??= { text: '', url };
    else this.failure = null;
    this.emit('navigated', url);
  }

  movedWithin(url: string): void {
    this.address = url;
    this.emit('navigated', url);
  }

  domReady(): void {
    this.emit('dom-ready');
    void this.evaluate('document.title').then(
      (title) => {
        if (title === this.heading) return;
        this.heading = String(title);
        this.emit('title', this.heading);
      },
      () => {},
    );
  }

  loadStopped(): void {
    if (this.gone || !this.loading || !this.begun) return;
    const { failure } = this;
    if (failure && !failure.text) {
      // The browser's own error page knows the reason of a failure that the page brought about itself.
      void this.evaluate('globalThis.loadTimeDataRaw?.errorCode').then(
        (text) => this.endLoad({ ...failure, text: `net::${typeof text === 'string' ? text : 'ERR_FAILED'}` }),
        () => this.endLoad({ ...failure, text: 'net::ERR_FAILED' }),
      );
    } else this.endLoad(failure);
  }

  private endLoad(failure: { text: string; url: string } | null): void {
    this.loading = false;
    if (failure) this.emit('load-failed', { code: failureCode(failure.text), isMainFrame: true, ...failure });
    else this.emit('load-finished');
    this.emit('load-stopped');
  }

  painted(): void {
    if (this.address) this.window.painted(this);
  }

  consoleCalled(notice: Notice<'Runtime.consoleAPICalled'>): void {
    this.report(consoleLine(notice));
  }

  scriptFailed(details: Protocol.Runtime.ExceptionDetails): void {
    this.report(exceptionLine(details));
  }

  private report(line: ConsoleLine): void {
    this.emit('console', line);
  }

  crashed(status: string, exitCode: number): void {
    if (this.gone) return;
    const reason = status === 'killed' ? 'killed' : status === 'oom' ? 'oom' : 'crashed';
    this.dead = true;
    const wasLoading = this.loading;
    this.loading = false;
    this.emit('gone', { reason, exitCode });
    if (wasLoading) this.emit('load-stopped');
  }

  private sendUserAgent(): void {
    this.services.pipe.tell('Emulation.setUserAgentOverride', { userAgent: this.agent }, this.session);
  }

  private async callInPage(functionDeclaration: string, args: unknown[]): Promise<void> {
    await this.ready;
    const document = this.services.targets.documents.ofFrame(this.targetId);
    if (!document) return;
    await this.services.pipe.send(
      'Runtime.callFunctionOn',
      { functionDeclaration, arguments: args.map((value) => ({ value })), executionContextId: document.context },
      this.session,
    );
  }

  private whenReady(action: () => unknown): void {
    void this.ready.then(() => {
      if (!this.gone) action();
    });
  }
}
