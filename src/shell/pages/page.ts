import { fileURLToPath } from 'node:url';
import type { Protocol } from 'devtools-protocol';
import type { Notice, Pipe } from '../browser/pipe';
import { Emitter } from '../events';
import {
  type DragRegion,
  EDIT_COMMANDS,
  type EditCommand,
  LOCAL_BLANK,
  blankFor,
  nameOfBlank,
} from '../inBrowser/protocol';
import { may } from '../rights';
import type { Targets } from '../targets';
import type {
  CaptureOptions,
  ConsoleLine,
  HostPage,
  PageEvents,
  PageOptions,
  ProcessGone,
  Unsubscribe,
} from '../types';
import { takePicture } from '../windows/pictures';
import type { Window } from '../windows/window';
import { bootstrapText } from './bootstrap';
import { consoleLine, exceptionLine } from './console';
import type { Farewells } from './farewells';
import { Loads } from './loads';
import { Styles } from './styles';
import { PageTools } from './tools';

export interface PageServices {
  pipe: Pipe;
  targets: Targets;
  farewells: Farewells;
  /** Returns the address under which pages reach a local file. */
  fileUrl(path: string, search?: string): string;
  /** The user agent of all pages that have none of their own. */
  userAgent(): string;
  /** Pixels that the browser's own buttons take in a corner of each window. */
  buttonsWidth(): number;
  pidOf(page: Page): Promise<number>;
  /** Called when the page can be used, before its first address is loaded. */
  attached(page: Page): Promise<void>;
  /** Called when the page's process has crashed or was ended. */
  lost(page: Page, details: ProcessGone): void;
}

let lastId = 0;

/** A blank page leaves all keys to the browser, and some reload the window's document. Only Alt+F4 may do its work. */
const WITHOUT_KEYS = `addEventListener('keydown', (event) => (event.altKey && event.key === 'F4') || event.preventDefault())`;

/** The page on which every frame begins. */
const isBlank = (url: string): boolean => nameOfBlank(url) !== undefined;

export class Page extends Emitter<PageEvents> implements HostPage {
  readonly id = ++lastId;
  readonly name = `page-${this.id}`;
  readonly hosts: string[];
  readonly serviceHosts: string[];
  readonly bootstrap: string;
  readonly loads: Loads;
  targetId = '';
  session = '';
  dragRegions: DragRegion[] = [];
  /** The frames that have called `alert`, `confirm` or `prompt`, in order. The window's document does not know them. */
  readonly asking: string[] = [];
  /** The page waits for the person's answer to an alert or a question. */
  isAsking = false;
  /** When the person last answered the page, by `performance.now`. */
  answeredAt = -Infinity;
  /** The person wants no more alerts and questions of this document. They count as cancelled. */
  isSilenced = false;

  /** A stranger's page has printed, and nobody has pressed anything there since. */
  hasPrinted = false;

  private readonly beginsLocal: boolean;
  private address = '';
  private heading = '';
  private gone = false;
  /** The page's process has ended. A new load starts another one. */
  private dead = false;
  private agent: string;
  private readonly tools: PageTools;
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
    this.beginsLocal = options.beginsLocal ?? isGround;
    this.hosts = options.hosts ?? [];
    this.serviceHosts = options.serviceHosts ?? [];
    this.bootstrap = bootstrapText(options, {
      hosts: this.hosts,
      serviceHosts: this.serviceHosts,
      windowId: window.id,
      pageId: this.id,
      drag: isGround,
      buttonsWidth: isGround ? services.buttonsWidth() : null,
    });
    this.loads = new Loads(this, options.showWithinMs);
    this.agent = options.userAgent ?? services.userAgent();
    this.ready = new Promise((done) => (this.markReady = done));
    // The blank page is still in the history, and "back" would lead to it.
    this.once('dom-ready', () => services.pipe.tell('Page.resetNavigationHistory', undefined, this.session));
    this.tools = new PageTools(services.pipe);
    this.styles = new Styles((expression, args) => this.callInPage(expression, args));
  }

  /** Called when the frame exists. Puts everything in place in its target, and from then on the page can be used. */
  async begin(targetId: string): Promise<void> {
    this.targetId = targetId;
    this.session = await this.services.targets.attach(this, targetId);
    if (this.gone) return this.services.targets.drop(this);
    this.services.pipe.tell('Runtime.evaluate', { expression: WITHOUT_KEYS }, this.session);
    if (this.agent !== this.services.userAgent()) this.sendUserAgent();
    await this.services.attached(this);
    this.loads.framed();
    this.markReady();
  }

  /** The blank page on which the page's frame begins. */
  blank = (): string => (this.beginsLocal && blankFor(this.address) === LOCAL_BLANK ? LOCAL_BLANK : 'about:blank');
  url = (): string => this.address;
  title = (): string => this.heading;
  isDestroyed = (): boolean => this.gone;
  isUsable = (): boolean => this.session !== '' && !this.gone && !this.dead;
  isInSight = (): boolean => this.window.isInSight();
  isAlone = (): boolean => this.window.views().length === 0;
  userAgent = (): string => this.agent;
  toolsOpen = (): boolean => this.tools.isOpen();
  pid = (): Promise<number> => (this.gone ? Promise.resolve(0) : this.services.pidOf(this));

  /** Whether the client lets the school fill this page. Only then there is something that strangers must leave alone. */
  get isProtected(): boolean {
    return this.hosts.length > 0;
  }

  async load(url: string, { headers }: { headers?: Record<string, string> } = {}): Promise<void> {
    if (this.gone) return;
    if (!URL.canParse(url)) {
      this.refuse(url, 'net::ERR_INVALID_URL');
      throw new Error(`no address: ${url}`);
    }
    this.address = url;
    this.hasPrinted = false;
    await this.loads.load(url, async () => {
      await this.ready;
      if (this.gone) throw new Error('the page is gone');
      const { pipe } = this.services;
      if (headers) await pipe.send('Network.setExtraHTTPHeaders', { headers }, this.session);
      const answer = await pipe.send('Page.navigate', { url }, this.session);
      if (headers) pipe.tell('Network.setExtraHTTPHeaders', { headers: {} }, this.session);
      return answer;
    });
  }

  loadFile(path: string, options: { search?: string } = {}): Promise<void> {
    try {
      const plain = path.startsWith('file:') ? fileURLToPath(path) : path;
      return this.load(this.services.fileUrl(plain, options.search));
    } catch (error) {
      this.refuse(path, 'net::ERR_FILE_NOT_FOUND');
      throw error;
    }
  }

  /** If the load cannot even begin, a page that must not stay empty has failed. Any other page stays what it is. */
  private refuse(url: string, text: string): void {
    if (this.loads.showWithinMs) this.whenReady(() => this.loads.refuse(url, text));
  }

  reload(): void {
    if (this.gone) return;
    this.loads.reload(this.address);
    this.whenReady(() => this.window.shell('reload', this.name));
  }

  endProcess(): void {
    if (this.isUsable()) this.services.pipe.tell('Page.crash', undefined, this.session);
  }

  /** The command goes over the page's own session, so that it arrives before the next address. */
  abort(): void {
    this.whenReady(() => this.services.pipe.tell('Page.stopLoading', undefined, this.session));
  }

  onData = (listener: () => void): Unsubscribe =>
    this.services.pipe.on('Network.dataReceived', (_, session) => {
      if (this.services.targets.pageOfSession(session) === this) listener();
    });

  async run(code: string, options: { userGesture?: boolean } = {}): Promise<unknown> {
    await this.ready;
    await this.loads.idle();
    return this.evaluate(code, options.userGesture ?? false);
  }

  /**
   * Runs at once, even while the page loads. A click that the client pretends counts for some seconds, and a stranger's
   * page could open the system's dialogs with it. So only pages that may speak to the client get one.
   */
  async evaluate(expression: string, asClick = false): Promise<unknown> {
    await this.ready;
    if (!this.isUsable()) throw new Error('the page is gone');
    const document = this.services.targets.documents.ofFrame(this.targetId);
    const userGesture = asClick && document !== undefined && may(document, 'call');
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
    this.whenReady(() => this.window.shell('zoom', this.name, factor));
  }

  focus(): void {
    this.whenReady(() => this.window.keyboard.give(this));
  }

  /** Carries out a command of the field menu in the field that has the focus. */
  edit(command: EditCommand): void {
    if (!Object.hasOwn(EDIT_COMMANDS, command)) return;
    this.services.pipe.tell('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [command] }, this.session);
  }

  openTools = (): void => this.tools.open(this.ready.then(() => this.targetId));
  closeTools = (): void => this.tools.close();

  send(channel: string, ...args: unknown[]): void {
    const { documents } = this.services.targets;
    const document = documents.ofFrame(this.targetId);
    if (document && may(document, 'call')) documents.tell(document, ['message', channel, args]);
  }

  /** Callers see the page as gone at once. Until this resolves, the page still gets messages and is heard. */
  async destroy(): Promise<void> {
    if (this.gone) return;
    const hasSay = this.isUsable();
    this.gone = true;
    this.loads.drop();
    this.markReady();
    if (hasSay) await this.services.farewells.hear(this);
    this.services.targets.drop(this);
    this.emit('destroyed');
  }

  // --- what the browser says of the page -------------------------------------------------------------------------------

  navigationStarted(navigation: string, url: string): void {
    if (!isBlank(url)) this.loads.started(navigation, url);
  }

  navigated(frame: Protocol.Page.Frame): void {
    const url = frame.unreachableUrl ?? frame.url + (frame.urlFragment ?? '');
    if (isBlank(url)) return;
    this.dead = false;
    this.isSilenced = false;
    this.address = url;
    // On a display the browser stays in full screen even if the page that was in it is gone.
    this.window.pageFullScreen.left(this);
    this.loads.arrived(frame);
    this.emit('new-document');
    this.emit('navigated', url);
  }

  movedWithin(url: string): void {
    this.address = url;
    this.emit('navigated', url);
  }

  domReady(): void {
    // A hidden window draws nothing, and so would wait for its page's picture for ever.
    if (this.loads.parsed() && !this.loads.showWithinMs && !this.isInSight()) this.painted();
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

  /** The window takes the page's background colour, which fills it until the browser has drawn the page. */
  filled(ground: string): void {
    if (ground) this.window.shell('ground', ground);
    this.painted();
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
    this.services.targets.documents.removeSession(this.session);
    this.services.pipe.endCode(this.session);
    this.services.lost(this, { reason, exitCode });
    this.loads.end(() => this.emit('gone', { reason, exitCode }));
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
      { functionDeclaration, arguments: args.map((value) => ({ value })), uniqueContextId: document.uniqueContextId },
      this.session,
    );
  }

  private whenReady(action: () => unknown): void {
    void this.ready.then(() => {
      if (!this.gone) action();
    });
  }
}
