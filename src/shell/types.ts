// What the web-view host offers to the client. One implementation exists: an installed Chromium, driven over a pipe.
// Objects are usable as soon as they are made; what the browser cannot do yet is queued in order.

export interface Size {
  width: number;
  height: number;
}

export interface Rect extends Size {
  x: number;
  y: number;
}

export type Unsubscribe = () => void;

/** Typed events: listeners run at once, in order of registration. */
export interface Events<Map extends Record<keyof Map, unknown[]>> {
  on<Name extends keyof Map>(name: Name, listener: (...args: Map[Name]) => void): Unsubscribe;
  once<Name extends keyof Map>(name: Name, listener: (...args: Map[Name]) => void): Unsubscribe;
}

// --- application -----------------------------------------------------------------------------------------------------

export interface HostSettings {
  /** Name of the client's own folder below the application data. */
  name: string;
  /** What the desktop calls the client; `name` when absent. */
  title?: string;
  /** File with the picture that the desktop shows for all of the client's windows. */
  icon?: string;
  /** What a window shows before there is anything in it, as "#rrggbb"; white when absent. */
  ground?: string;
  /** Size of the first window, which stands in the middle. Without it that window may jump to its place. */
  firstWindow?: Size;
  /** Every folder of the client lies below it, when given. */
  dataDir?: string;
  /** Where the client's program lies, and so the folder of "exe"; that of the host's own code when absent. */
  programFolder?: string;
  headless: boolean;
  /** Path of the browser; found on the PATH when absent. */
  browser?: string;
  /** Names that are looked up elsewhere, "*.school.test" to "127.0.0.1:8443". */
  resolve?: Record<string, string>;
  /** Files with certificates (PEM) of servers that are trusted besides the system's. */
  trust?: string[];
  /** Domains whose pages may get cookies from one another. */
  ownDomains?: string[];
  /** What all requests say of the client, where the engine's version is wanted in it a function. */
  userAgent?: string | (() => string);
  /** An installed client, as against one that runs from its source tree. */
  packaged?: boolean;
  /** Arguments with which the client was started; a later instance hands them to the first. */
  argv?: string[];
}

export type FolderName =
  'home' | 'appData' | 'userData' | 'temp' | 'desktop' | 'documents' | 'downloads' | 'exe' | 'resources';

export interface ProcessGone {
  reason: 'crashed' | 'killed' | 'oom' | 'clean-exit' | 'abnormal-exit';
  exitCode: number;
}

/** An event whose default outcome a listener may refuse. */
export interface Refusable {
  preventDefault(): void;
}

export interface AppEvents {
  ready: [];
  activate: [];
  'before-quit': [Refusable];
  'will-quit': [];
  quit: [exitCode: number];
  'window-all-closed': [];
  'second-instance': [argv: string[], workingFolder: string];
  'page-gone': [page: HostPage, details: ProcessGone];
  'child-gone': [details: ProcessGone & { type: string; name: string }];
  /**
   * A page was to be led to where its window does not go, or to open another one, and stays what it is. After a click of
   * the person's the address has its place in his own browser.
   */
  'turned-away': [page: HostPage, url: string, isClick: boolean];
  'certificate-error': [page: HostPage | null, url: string, error: string, answer: (accept: boolean) => void];
  /** Something has gone wrong in the host. The client goes on, unless `failure` tells that it ends. */
  fault: [text: string];
}

export interface HostApp extends Events<AppEvents> {
  readonly settings: Readonly<HostSettings>;
  /** True for an installed client, false when it runs from its source tree. */
  readonly packaged: boolean;
  /** Version of the browser engine, "156.0.8078.73". */
  readonly engineVersion: string;
  path(name: FolderName): string;
  /** Why the process ends, when it cannot go on. */
  readonly failure?: string;
  whenReady(): Promise<void>;
  /** Whether this process is the one instance of its data folder. The first question is asked when the host starts. */
  hasLock(): boolean;
  /** Engine settings as the client made them, in order; the layer decides what the browser gets. */
  addSwitch(name: string, value?: string): void;
  readonly switches: readonly { name: string; value?: string }[];
  /** Asks every window to close, then ends the process; a refused close keeps it alive. */
  quit(exitCode?: number): void;
  /** Ends the process at once: no notifications, no questions. */
  exit(exitCode?: number): void;
  /** Starts the client again with the same arguments once this process has ended. */
  relaunch(args?: string[]): void;
}

// --- pages -----------------------------------------------------------------------------------------------------------

/** A script that runs in a page before the page's own scripts. */
export interface PageScript {
  /** Name for logs and errors. */
  name: string;
  /** Plain browser code. It finds the page's messenger as the constant `client` (see PageMessenger). */
  source: string;
  /** Also in the frames inside the page. */
  subFrames?: boolean;
}

export interface PageOptions {
  scripts?: PageScript[];
  /**
   * Hosts whose documents get the scripts and may send messages: "school.test", "*.school.test", "client.invalid".
   * Documents of all other hosts in the same page get nothing and are not heard.
   */
  hosts?: string[];
  userAgent?: string;
  /** Values for the scripts, found as `client.values`. */
  values?: Record<string, unknown>;
  /**
   * For a page that must not stay empty: a load fails when it ends with nothing in it or with a server's error, or has
   * shown nothing by then, even if it was told as finished.
   */
  showWithinMs?: number;
  /** Its first address will be a local one: it then starts one process instead of two. */
  beginsLocal?: boolean;
}

/** The client's end inside a page, visible to the bootstrap scripts only. */
export interface PageMessenger {
  readonly values: Readonly<Record<string, unknown>>;
  /** Id of the window that shows the page, and the page's own. */
  readonly windowId: number;
  readonly pageId: number;
  /** One way; sent in order. Throws when the arguments hold a function. */
  send(channel: string, ...args: unknown[]): void;
  /** Rejects when nobody handles the channel or the handler fails. */
  invoke(channel: string, ...args: unknown[]): Promise<unknown>;
  /** Answered before it returns, after everything that the page sent before. */
  callSync(channel: string, ...args: unknown[]): unknown;
  on(channel: string, listener: (...args: unknown[]) => void): () => void;
}

export interface LoadFailure {
  code: number;
  text: string;
  url: string;
  isMainFrame: boolean;
}

export interface ConsoleLine {
  level: 'debug' | 'info' | 'warning' | 'error';
  message: string;
  source: string;
  line: number;
}

/**
 * Order for each page: load-started, dom-ready, load-finished or load-failed, load-stopped. Changes of the route and
 * loads of frames are no loads. When the page itself asks for an address that brings no document, a download for
 * instance, it stays what it was: that load neither finishes nor fails.
 */
export interface PageEvents {
  'load-started': [];
  'dom-ready': [];
  'load-finished': [];
  'load-failed': [LoadFailure];
  'load-stopped': [];
  navigated: [url: string];
  /** Another document has taken the place of the last, and has said nothing yet. A change of the route makes none. */
  'new-document': [];
  title: [title: string];
  console: [ConsoleLine];
  'script-error': [script: string, error: Error];
  gone: [ProcessGone];
  'plugin-crashed': [name: string, version: string];
  /** In sight, and without a sign of life for eight seconds. */
  unresponsive: [];
  responsive: [];
  /** HTML full screen: for documents of the page's `hosts`, while the page is in sight. */
  'enter-fullscreen': [];
  'leave-fullscreen': [];
  /** A pop-up that the page asked for; it is always refused. */
  'popup-refused': [url: string];
  /** It has had its say and is heard no more. */
  destroyed: [];
}

export interface CaptureOptions {
  /** In the page's own pixels. What lies beyond the page's edges is left out. */
  rect?: Rect;
  type?: 'png' | 'jpeg';
  /** 0 to 100, for JPEG. */
  quality?: number;
}

/** A document with its own process: the ground of a window, or the content of a view. */
export interface HostPage extends Events<PageEvents> {
  readonly id: number;
  readonly window: HostWindow;
  url(): string;
  title(): string;
  /** It can run a script: it has been set up, and has neither crashed nor been destroyed. */
  isUsable(): boolean;
  isDestroyed(): boolean;
  /** Process id of the page's renderer, 0 when it has none. */
  pid(): Promise<number>;
  /** Ends when the load has ended; rejects when it failed. Never rejects because another load took its place. */
  load(url: string, options?: { headers?: Record<string, string> }): Promise<void>;
  /** Throws at once for a file that lies in no served folder. */
  loadFile(path: string, options?: { search?: string }): Promise<void>;
  reload(): void;
  /** Also of a page that hangs. It is "gone" then, as are all pages that share the process. */
  endProcess(): void;
  /** During a load the code waits for its end and runs in the new document. Answers what the code gives. */
  run(code: string, options?: { userGesture?: boolean }): Promise<unknown>;
  insertStyle(css: string): Promise<string>;
  removeStyle(key: string): Promise<void>;
  /** Of a page that is out of sight too, which stays so. Rejects when the page gives none. */
  capture(options?: CaptureOptions): Promise<Buffer>;
  setUserAgent(userAgent: string): void;
  userAgent(): string;
  setZoom(factor: number): void;
  setPinchLimits(min: number, max: number): void;
  /** Gives it the keys of its window. When it ends, they go back to the page that had them. */
  focus(): void;
  openTools(options?: { detached?: boolean }): void;
  closeTools(): void;
  toolsOpen(): boolean;
  /** One way, to the page's top frame. Dropped when the page is gone. */
  send(channel: string, ...args: unknown[]): void;
}

// --- windows and views -----------------------------------------------------------------------------------------------

export interface WindowOptions extends Partial<Rect> {
  title?: string;
  icon?: string;
  minWidth?: number;
  minHeight?: number;
  maxWidth?: number;
  maxHeight?: number;
  /** The window's ground shows what lies below it, as far as the system can. */
  transparent?: boolean;
  backgroundColor?: string;
  /** Shown at once; true when absent. */
  show?: boolean;
  fullscreen?: boolean;
  resizable?: boolean;
  movable?: boolean;
  minimizable?: boolean;
  maximizable?: boolean;
  alwaysOnTop?: boolean;
  skipTaskbar?: boolean;
  page?: PageOptions;
}

export interface WindowEvents {
  show: [];
  hide: [];
  focus: [];
  blur: [];
  /** About to close: by the client, by the page or by the window's own cross. */
  close: [Refusable];
  closed: [];
  maximize: [];
  unmaximize: [];
  minimize: [];
  /** Back from minimised. */
  restore: [];
  resize: [];
  /** The first picture of the window's page is there. Once. */
  'ready-to-show': [];
  unresponsive: [];
  responsive: [];
}

export interface HostWindow extends Events<WindowEvents> {
  readonly id: number;
  readonly page: HostPage;
  /** Attached views, the lowest first. */
  views(): HostView[];
  /** A view of this window for its whole life; it is not attached yet, but its page runs. */
  createView(options?: ViewOptions): HostView;
  /** Lays the view over all others; one that is attached already is raised. */
  attach(view: HostView): void;
  /** Takes the view out of sight; its page goes on running. */
  detach(view: HostView): void;
  /**
   * Gives the attached views this order, the lowest first; those that are not named lie below them. No view is shown or
   * hidden by it.
   */
  setOrder(views: HostView[]): void;

  show(): void;
  hide(): void;
  isVisible(): boolean;
  focus(): void;
  /** Asks the "close" listeners; nothing happens when one refuses. Otherwise as `destroy`. */
  close(): void;
  /**
   * Closes without asking: the window is out of sight and destroyed at once. Its pages still get what was sent to them,
   * then "beforeunload", "pagehide" and "unload", and all that they ask meanwhile is heard and answered, for three seconds
   * at most. Then the window is "closed".
   */
  destroy(): void;
  isDestroyed(): boolean;
  /** Ends with "closed", or at once after it: nothing comes from the window's pages any more. */
  whenClosed(): Promise<unknown>;
  bounds(): Rect;
  setBounds(bounds: Partial<Rect>): void;
  /** Width and height of the page's area. */
  contentSize(): [width: number, height: number];
  center(): void;
  maximize(): void;
  /** Back to its own size, from the full screen too. */
  unmaximize(): void;
  isMaximized(): boolean;
  minimize(): void;
  isMinimized(): boolean;
  restore(): void;
  setFullScreen(on: boolean): void;
  /** Also while one of its pages is in HTML full screen. */
  isFullScreen(): boolean;
  /** Brings a page back from HTML full screen, where it covers all views. */
  endPageFullScreen(): void;
  setMinimumSize(width: number, height: number): void;
  setMaximumSize(width: number, height: number): void;
  setResizable(on: boolean): void;
  setMovable(on: boolean): void;
  setSkipTaskbar(on: boolean): void;
  setTitle(title: string): void;
  setIcon(file: string): void;
  setBackgroundColor(color: string): void;
  /** What was asked for, for callers and tests; a system without the feature only keeps it here. */
  state(): Readonly<WindowOptions>;
  /** Four bytes that name the window to native parts. */
  nativeHandle(): Buffer;
}

export interface ViewOptions extends PageOptions {
  bounds?: Rect;
  /** It only shows something: clicks reach what lies below it. */
  isClickedThrough?: boolean;
}

export interface HostView {
  readonly page: HostPage;
  readonly window: HostWindow;
  isAttached(): boolean;
  bounds(): Rect;
  setBounds(bounds: Rect): void;
  /** Which sides grow and shrink with the window. */
  follow(sides: { width?: boolean; height?: boolean }): void;
  /** From now on place and size keep their share of the window; new bounds are a new share. */
  keepShare(): void;
  /** Whether clicks reach what lies below it, and with them the keys. */
  letClicksThrough(on: boolean): void;
  /** Ends the view's page, which has its say as that of a closing window has. */
  destroy(): void;
}

export interface HostWindows {
  create(options?: WindowOptions): HostWindow;
  /** The next window's page will probably be at this address. What the browser needs for it begins already. */
  expect(address: string): void;
  /** Every window that is not closed, hidden ones included, the oldest first. */
  all(): HostWindow[];
  byId(id: number): HostWindow | undefined;
  focused(): HostWindow | null;
}

// --- messages --------------------------------------------------------------------------------------------------------

/** Who sent a message: taken from the browser, never from the message. */
export interface Sender {
  readonly page: HostPage;
  readonly window: HostWindow;
  readonly frame: {
    readonly id: string;
    /** Names the frame's document: the next one that the frame holds has another name. */
    readonly document: string;
    /** Address of the document. */
    readonly url: string;
    /** Origin that the browser gives the document; "null" for a document without one. */
    readonly origin: string;
    readonly isTop: boolean;
  };
  /** To the frame that asked; dropped when its document is gone. */
  reply(channel: string, ...args: unknown[]): void;
  /**
   * For what lasts as long as the asking document, a stream of answers above all. Called once when that is gone: closed,
   * crashed, or replaced by another load; at once when it is gone already.
   */
  onGone(end: () => void): Unsubscribe;
}

export interface HostMessages {
  /** One-way messages. Several listeners may share a channel. */
  on(channel: string, listener: (sender: Sender, ...args: unknown[]) => void): Unsubscribe;
  /** Requests; one handler for each channel, a second one throws. */
  handle(channel: string, handler: (sender: Sender, ...args: unknown[]) => unknown): Unsubscribe;
  /** Requests for which the page waits. Keep them short: the page stands still meanwhile. */
  handleSync(channel: string, handler: (sender: Sender, ...args: unknown[]) => unknown): Unsubscribe;
}

// --- session ---------------------------------------------------------------------------------------------------------

export type ResourceType =
  | 'mainFrame'
  | 'subFrame'
  | 'stylesheet'
  | 'script'
  | 'image'
  | 'font'
  | 'object'
  | 'xhr'
  | 'ping'
  | 'media'
  | 'webSocket'
  | 'other';

export interface RequestNotice {
  /** The same for all addresses that redirects lead to, once somebody listens to the session's events. */
  readonly id: string;
  readonly url: string;
  readonly type: ResourceType;
  /** "" when the page keeps it to itself. */
  readonly referrer: string;
}

export interface PageRequest extends RequestNotice {
  readonly method: string;
  readonly headers: Readonly<Record<string, string>>;
  /** The asking frame; null for workers and the browser's own requests. */
  readonly frameId: string | null;
  readonly page: HostPage | null;
}

export interface PageResponse {
  status: number;
  headers?: Record<string, string>;
  body?: Buffer | string;
}

/**
 * What the request hook wants: nothing (go on), another address, an answer, changed headers, or a failure. A request
 * that goes to another address passes the hook again; one of the client's own schemes is reached as well.
 */
export type RequestDecision =
  void | { redirect: string } | { respond: PageResponse } | { headers: Record<string, string> } | { fail: string };

/** What becomes of the pages' requests. Listening costs a little for each of them. */
export interface SessionEvents {
  /** It goes on at another address: a server or the request hook has sent it there. */
  redirected: [request: RequestNotice & { redirectUrl: string }];
  completed: [request: RequestNotice & { status: number; fromCache: boolean }];
  failed: [request: RequestNotice & { error: string; fromCache: boolean }];
}

/** Absent where the server has said nothing: to the browser that is "Lax". */
export type SameSite = 'Strict' | 'Lax' | 'None';

export interface Cookie {
  name: string;
  value: string;
  domain: string;
  path: string;
  secure: boolean;
  httpOnly: boolean;
  sameSite?: SameSite;
  /** Seconds since 1970; absent for a cookie of the session. */
  expires?: number;
}

export interface CookieToSet {
  url: string;
  name: string;
  value: string;
  domain?: string;
  path?: string;
  secure?: boolean;
  httpOnly?: boolean;
  sameSite?: SameSite;
  expires?: number;
}

export interface HostCookies {
  /** Whether the browser can be asked now; before a first page lives, all the others wait for one. */
  isReady(): boolean;
  /** All cookies, or those that a request to the address would carry. */
  get(filter?: { url?: string; name?: string }): Promise<Cookie[]>;
  set(cookie: CookieToSet): Promise<void>;
  remove(url: string, name: string): Promise<void>;
  clear(): Promise<void>;
}

/**
 * Answers requests of a scheme of our own, or leads them on; `url` is the scheme's own address, "ashvane://host/path". A
 * request that gets null fails.
 */
export type SchemeHandler = (request: PageRequest) => Promise<SchemeAnswer> | SchemeAnswer;
type SchemeAnswer = PageResponse | { redirect: string } | null;

export interface HostSession extends Events<SessionEvents> {
  readonly cookies: HostCookies;
  /** The one hook that every request of every page, frame and worker passes. Another call takes its place. */
  onRequest(hook: (request: PageRequest) => Promise<RequestDecision> | RequestDecision): void;
  handleScheme(scheme: string, handler: SchemeHandler): void;
  /** Serves a folder as local pages, under a name and its absolute path. Only they and entitled pages can read it. */
  serveFolder(folder: string, name?: string): void;
  /**
   * Names the folders whose files entitled pages alone may load, under their absolute paths on the local origin, and
   * which are never shown as pages. Another call takes its place.
   */
  serveData(folders: () => readonly string[]): void;
  /** What is answered in place of this file in a data folder, whether it is there or not. */
  servePlaylist(path: string, text: string): void;
  /** The address under which pages reach a local file; the file must lie in a served folder. */
  fileUrl(path: string, search?: string): string;
  /** The file behind a local page's address, or null for every other address. */
  filePath(url: string): string | null;
  /** Whether the address is a page loaded from disk. */
  isLocal(url: string): boolean;
  clearCache(): Promise<void>;
}

// --- system ----------------------------------------------------------------------------------------------------------

export interface MessageBox {
  type: 'info' | 'warning' | 'error' | 'question';
  title: string;
  message: string;
  buttons?: string[];
}

export interface HostDialogs {
  /** Answers the index of the chosen button. */
  message(box: MessageBox): Promise<number>;
  error(title: string, message: string): Promise<void>;
  /** Answers the chosen folder, or null when the pupil cancelled. */
  pickFolder(options?: { title?: string; start?: string }): Promise<string | null>;
}

/** What the client asked the system for; answered true when the system could do it. Everything asked is recorded. */
export interface HostSystem {
  /** For tests: without a display nothing is opened; this says whether it counts as done. */
  pretendsToOpen?: boolean;
  openPath(path: string): Promise<boolean>;
  openAddress(url: string): Promise<boolean>;
  showInFolder(path: string): Promise<boolean>;
  /** Whether this system has installers of the client's kind, whoever has made them. */
  canInstall(): boolean;
  /** Starts an installer; true once it runs, which may need the person's consent. */
  install(path: string): Promise<boolean>;
  /**
   * Gives an installed client its entry in the desktop's menu, and makes it the default handler of a URL scheme.
   * `command` starts it, or tells the one that runs of a link.
   */
  register(command: readonly string[], scheme?: string): Promise<boolean>;
  readonly asked: readonly { what: 'path' | 'address' | 'folder' | 'scheme'; value: string }[];
}

export interface PowerEvents {
  'lock-screen': [];
  'unlock-screen': [];
  suspend: [];
  resume: [];
}

export interface HostPower extends Events<PowerEvents> {
  /** Keeps the display awake until `allowSleep` is called with the answer. */
  preventSleep(): number;
  allowSleep(id: number): void;
  /** Ids that are held now. */
  held(): number[];
}

export interface Display {
  id: number;
  size: Size;
  workArea: Rect;
  scaleFactor: number;
}

export interface HostDisplays {
  primary(): Display;
}

export interface HostShortcuts {
  /**
   * Keys held together, "Ctrl+Shift+I" or "Ctrl+J+K+L". Heard while a window of the client has the focus.
   * A second registration of the same keys takes the place of the first.
   */
  register(keys: string, action: () => void): Unsubscribe;
}

export interface ProcessFigures {
  pid: number;
  type: 'browser' | 'page' | 'gpu' | 'utility';
  /** Percent of one core since the last question. */
  cpu: number;
  /** In kB. */
  workingSet: number;
  peakWorkingSet: number;
  privateBytes: number;
}

/**
 * Begins a plug-in's counterpart for one element of a page: `post` sends the element a "message" event, and what the
 * page posts to the element reaches the answered function.
 */
export type PluginStart = (post: (data: unknown) => void, sender: Sender) => (data: unknown) => void;

export interface HostPlugins {
  /** For `embed` elements of the type "application/x-ppapi-NAME". */
  register(name: string, start: PluginStart): Unsubscribe;
}

export interface Menu {
  label: string;
  items: readonly {
    label: string;
    keys?: string;
    role: 'quit' | 'about' | 'copy' | 'paste' | 'cut' | 'undo' | 'redo' | 'selectAll';
  }[];
}

export interface HostMenu {
  /** Takes the place of the application's menu bar. */
  set(menus: readonly Menu[]): void;
  readonly current: readonly Menu[];
}

export interface HostNetwork {
  /** Whether the machine has a network at all. */
  isOnline(): boolean;
  /** Says so for the machine from now on; null looks at the machine again. For tests. */
  pretend(isOnline: boolean | null): void;
}

export interface Host {
  readonly app: HostApp;
  readonly windows: HostWindows;
  readonly messages: HostMessages;
  readonly session: HostSession;
  readonly dialogs: HostDialogs;
  readonly system: HostSystem;
  readonly power: HostPower;
  readonly displays: HostDisplays;
  readonly shortcuts: HostShortcuts;
  readonly menu: HostMenu;
  readonly network: HostNetwork;
  readonly plugins: HostPlugins;
  processes(): Promise<ProcessFigures[]>;
  /** Records all that the engine does for so long, and answers the file. One at a time; `pid` of a page waits too. */
  trace(ms: number): Promise<string>;
}
