// What the web-view host offers to the client. There is one implementation: an installed Chromium, driven over a pipe.
// All objects can be used as soon as they exist; calls for which the browser is not ready yet wait, in their order.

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
  /** Colour of a window that has nothing to show yet, as "#rrggbb"; white when absent. */
  ground?: string;
  /** Size of the first window, which then opens in the middle of the screen instead of jumping there. */
  firstWindow?: Size;
  /** When given, all of the client's folders lie below this one. */
  dataDir?: string;
  /** Folder of the client's program, and so of the path "exe"; the folder of the host's own code when absent. */
  programFolder?: string;
  headless: boolean;
  /** The browser can show its developer tools. It then also keeps most of its own keys and menus. */
  developerTools?: boolean;
  /** Path of the browser; when absent, the host looks for an installed one. */
  browser?: string;
  /** Host names that lead to other addresses, for example "*.school.test" to "127.0.0.1:8443". */
  resolve?: Record<string, string>;
  /** Certificate files (PEM) of servers that are trusted besides those that the system trusts. */
  trust?: string[];
  /** Domains whose pages may use each other's cookies. */
  ownDomains?: string[];
  /** The user agent of all requests. A function is called once the engine's version is known. */
  userAgent?: string | (() => string);
  /** True for an installed client, false for one that runs from its source tree. */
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

/** An event whose default action a listener can prevent. */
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
   * A page was to go to an address that its window does not show, or to open a new window. The page stays where it is.
   * If the person has clicked, the address may be opened in their own browser. A "mailto:" address may be opened if a
   * page of the school wants it, but not for a stranger.
   */
  'turned-away': [page: HostPage, url: string, mayOpen: boolean];
  'certificate-error': [page: HostPage | null, url: string, error: string, answer: (accept: boolean) => void];
  /** Something has gone wrong in the host. The client goes on, unless `failure` is set. */
  fault: [text: string];
}

export interface HostApp extends Events<AppEvents> {
  readonly settings: Readonly<HostSettings>;
  /** True for an installed client, false when it runs from its source tree. */
  readonly packaged: boolean;
  /** Version of the browser engine, "156.0.8078.73". */
  readonly engineVersion: string;
  path(name: FolderName): string;
  /** The reason why the process is about to end; unset while it can go on. */
  readonly failure?: string;
  whenReady(): Promise<void>;
  /** Whether this process holds the data folder, as only one client can. The host tries to take it when it starts. */
  hasLock(): boolean;
  /** Records an engine setting. The host itself decides which switches the browser gets. */
  addSwitch(name: string, value?: string): void;
  /** Asks every window to close, then ends the process; a refused close keeps it alive. */
  quit(exitCode?: number): void;
  /** Ends a client that cannot go on, and tells the person why. */
  fail(error: Error): void;
  /** Ends the process at once, without events and without asking the windows. */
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
  /** Whether the script also runs in the frames inside the page. */
  subFrames?: boolean;
}

export interface PageOptions {
  scripts?: PageScript[];
  /**
   * Hosts whose documents get the scripts and may send messages: "school.test", "*.school.test", "client.invalid".
   * Documents of all other hosts in the same page get nothing and are not heard.
   */
  hosts?: string[];
  /**
   * Further hosts of the same owner. The page may go there, and requests to them carry the login, but their documents
   * are strangers to the client.
   */
  serviceHosts?: string[];
  userAgent?: string;
  /** Values for the scripts, found as `client.values`. */
  values?: Record<string, unknown>;
  /**
   * For a page that must not stay empty. Its load also fails when it ends with an empty page or a server's error, or
   * when the page still shows nothing after this time, even if "load-finished" has come.
   */
  showWithinMs?: number;
  /**
   * A local page then starts one process instead of two, but shares it with others, and they crash together. Holds for
   * a window's own page unless set.
   */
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
  /** Returns the answer; the page stands still until then. What the page sent before is handled first. */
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
 * The order of each load is load-started, dom-ready, load-finished or load-failed, load-stopped. Route changes and
 * loads of inner frames do not count as loads. If the page asks for an address that brings no document, a download for
 * instance, the page stays as it was, and that load neither finishes nor fails.
 */
export interface PageEvents {
  'load-started': [];
  'dom-ready': [];
  'load-finished': [];
  'load-failed': [LoadFailure];
  'load-stopped': [];
  navigated: [url: string];
  /** The page holds a new document, which has sent no message yet. A route change keeps the document. */
  'new-document': [];
  title: [title: string];
  /** A line that a document that may call has written to the console, or its uncaught error. */
  console: [ConsoleLine];
  'script-error': [script: string, error: Error];
  gone: [ProcessGone];
  'plugin-crashed': [name: string, version: string];
  /** The page is in sight and has not reacted for eight seconds. */
  unresponsive: [];
  responsive: [];
  /** HTML full screen. Only documents of the page's `hosts` may enter it, and only while the page is in sight. */
  'enter-fullscreen': [];
  'leave-fullscreen': [];
  /** The page has ended: its closing events have run, and its messages are no longer heard. */
  destroyed: [];
}

export interface CaptureOptions {
  /** In the page's own pixels. What lies beyond the page's edges is left out. */
  rect?: Rect;
  type?: 'png' | 'jpeg';
  /** 0 to 100, for JPEG. */
  quality?: number;
}

/** A page with a process of its own: a window's own page, which fills the window, or the content of a view. */
export interface HostPage extends Events<PageEvents> {
  readonly id: number;
  url(): string;
  title(): string;
  /** Whether the page can run a script: it has been set up, and has neither crashed nor been destroyed. */
  isUsable(): boolean;
  isDestroyed(): boolean;
  /** Process id of the page's renderer, 0 when it has none. */
  pid(): Promise<number>;
  /** Resolves when the load has ended, also when another load has replaced it; rejects when it has failed. */
  load(url: string, options?: { headers?: Record<string, string> }): Promise<void>;
  /** Throws at once for a file that lies in no served folder. */
  loadFile(path: string, options?: { search?: string }): Promise<void>;
  reload(): void;
  /** Ends the process of a page, also of a hanging one. All pages that share the process are "gone" then. */
  endProcess(): void;
  /**
   * Runs the code in the page and returns its value. During a load the code waits, and runs in the new document. With
   * `userGesture` it counts as a click, but only in pages that may speak to the client.
   */
  run(code: string, options?: { userGesture?: boolean }): Promise<unknown>;
  insertStyle(css: string): Promise<string>;
  removeStyle(key: string): Promise<void>;
  /** Also works for hidden pages, which stay hidden. Rejects when the page gives no picture. */
  capture(options?: CaptureOptions): Promise<Buffer>;
  setUserAgent(userAgent: string): void;
  userAgent(): string;
  /**
   * Enlarges all pages of the host that this page shows now, also later ones. A page that is still to load takes no
   * notice. Nothing else enlarges a page: neither two fingers nor the mouse wheel do.
   */
  setZoom(factor: number): void;
  /** Gives the page the keyboard. When the page ends, the keyboard returns to the page that had it before. */
  focus(): void;
  /** Opens the developer tools for this page, in a window of their own. */
  openTools(): void;
  closeTools(): void;
  toolsOpen(): boolean;
  /** Sends a message to the page's top frame. It is dropped when the page is gone. */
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
  backgroundColor?: string;
  /** How much the host's own boxes darken what lies behind them, from 0 to 1; 0.7 when absent. */
  shade?: number;
  /** Shown at once; true when absent. */
  show?: boolean;
  fullscreen?: boolean;
  resizable?: boolean;
  movable?: boolean;
  skipTaskbar?: boolean;
  // The next four have no effect, since the browser has nothing like them.
  transparent?: boolean;
  minimizable?: boolean;
  maximizable?: boolean;
  alwaysOnTop?: boolean;
  page?: PageOptions;
}

export interface WindowEvents {
  show: [];
  hide: [];
  focus: [];
  blur: [];
  /** The window is about to close: by the client, by the page or by the window's own cross. */
  close: [Refusable];
  closed: [];
  maximize: [];
  unmaximize: [];
  minimize: [];
  /** The window is back from being minimised. */
  restore: [];
  resize: [];
  /** The window's page has its first picture. Comes once. */
  'ready-to-show': [];
  unresponsive: [];
  responsive: [];
}

export interface HostWindow extends Events<WindowEvents> {
  readonly id: number;
  readonly page: HostPage;
  /** Attached views, the lowest first. */
  views(): HostView[];
  /** Makes a view that belongs to this window for good. Its page runs at once, but is not seen until `attach`. */
  createView(options?: ViewOptions): HostView;
  /** From now on the next view with a local page finds its process started. That costs the memory of one process. */
  prepareView(): void;
  /** Lays the view over all others, also if it is attached already. */
  attach(view: HostView): void;
  /** Takes the view out of sight; its page goes on running. */
  detach(view: HostView): void;
  /** Puts attached views in this order, the lowest first, above all that are not named. It shows and hides none. */
  setOrder(views: HostView[]): void;

  show(): void;
  hide(): void;
  isVisible(): boolean;
  focus(): void;
  /** Asks the "close" listeners. If none refuses, the window is destroyed as by `destroy`. */
  close(): void;
  /**
   * Closes without asking. The window disappears and counts as destroyed at once. Its pages still get the messages sent
   * to them and then "beforeunload", "pagehide" and "unload"; for at most three seconds they are still heard and
   * answered. Then the window is "closed".
   */
  destroy(): void;
  isDestroyed(): boolean;
  /** Resolves with "closed", or at once after it. From then on nothing comes from the window's pages. */
  whenClosed(): Promise<unknown>;
  bounds(): Rect;
  setBounds(bounds: Partial<Rect>): void;
  /** Width and height of the page's area. */
  contentSize(): [width: number, height: number];
  center(): void;
  maximize(): void;
  /** Returns to the window's normal size, also from full screen. */
  unmaximize(): void;
  isMaximized(): boolean;
  minimize(): void;
  isMinimized(): boolean;
  restore(): void;
  setFullScreen(on: boolean): void;
  /** Also true while one of its pages is in HTML full screen. */
  isFullScreen(): boolean;
  /** Ends the HTML full screen of a page, which covers all views. */
  endPageFullScreen(): void;
  setMinimumSize(width: number, height: number): void;
  setMaximumSize(width: number, height: number): void;
  setResizable(on: boolean): void;
  setMovable(on: boolean): void;
  setSkipTaskbar(on: boolean): void;
  setTitle(title: string): void;
  setIcon(file: string): void;
  setBackgroundColor(color: string): void;
  /** The options as the client last set them. Some have no effect on this system and are only kept here. */
  state(): Readonly<WindowOptions>;
  /** Four bytes that name the window to native parts. */
  nativeHandle(): Buffer;
}

export interface ViewOptions extends PageOptions {
  bounds?: Rect;
  /** For a view that only shows something: clicks reach what lies below it. */
  isClickedThrough?: boolean;
}

export interface HostView {
  readonly page: HostPage;
  readonly window: HostWindow;
  isAttached(): boolean;
  bounds(): Rect;
  setBounds(bounds: Rect): void;
  /** Says whether the view's width and height grow and shrink with the window. */
  follow(sides: { width?: boolean; height?: boolean }): void;
  /** From now on the view keeps its relative place and size in the window; new bounds set new ones. */
  keepShare(): void;
  /** Whether clicks reach what lies below the view. The keyboard follows the clicks. */
  letClicksThrough(on: boolean): void;
  /** Ends the view's page. Like a page of a closing window it still gets its closing events. */
  destroy(): void;
}

export interface HostWindows {
  create(options?: WindowOptions): HostWindow;
  /** Says where the next window's page will probably be, so that the browser can prepare for that address. */
  expect(address: string): void;
  /** All windows that have not closed, hidden ones included, the oldest first. */
  all(): HostWindow[];
  byId(id: number): HostWindow | undefined;
  focused(): HostWindow | null;
}

// --- messages --------------------------------------------------------------------------------------------------------

/** Who sent a message. All of this comes from the browser, never from the message itself. */
export interface Sender {
  readonly page: HostPage;
  readonly window: HostWindow;
  /**
   * False for a document that a stranger has brought, whoever's it is, and for all within a stranger's document. Its
   * messages arrive only so that each gets a refusal: nothing else may be done for it.
   */
  readonly mayCall: boolean;
  readonly frame: {
    readonly id: string;
    /** Identifies the document. The next document in the same frame has another name. */
    readonly document: string;
    readonly url: string;
    /** The document's origin as the browser tells it; "null" for a document without one. */
    readonly origin: string;
    readonly isTop: boolean;
  };
  /** Sends a message to the document that asked. It is dropped when that document is gone. */
  reply(channel: string, ...args: unknown[]): void;
  /**
   * For work that must end with the asking document, above all a stream of answers. `end` is called once when the
   * document is gone: closed, crashed or replaced by another load. If it is gone already, `end` is called at once.
   */
  onGone(end: () => void): Unsubscribe;
}

export interface HostMessages {
  /** One-way messages. Several listeners may share a channel. */
  on(channel: string, listener: (sender: Sender, ...args: unknown[]) => void): Unsubscribe;
  /** Handles the requests of a channel. A second handler for the same channel throws. */
  handle(channel: string, handler: (sender: Sender, ...args: unknown[]) => unknown): Unsubscribe;
  /** Handles requests for which the page stands still. Keep the handler short. */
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
  /** Stays the same when the request is redirected, provided that somebody listens to the session's events. */
  readonly id: string;
  readonly url: string;
  readonly type: ResourceType;
  /** Empty when the page does not reveal it. */
  readonly referrer: string;
}

export interface PageRequest extends RequestNotice {
  readonly method: string;
  readonly headers: Readonly<Record<string, string>>;
  /** The asking frame; null for workers and the browser's own requests. */
  readonly frameId: string | null;
  readonly page: HostPage | null;
}

/** So many bytes of a file. */
export interface FilePart {
  path: string;
  from: number;
  length: number;
}

export interface PageResponse {
  status: number;
  headers?: Record<string, string>;
  body?: Buffer | string | FilePart;
}

/**
 * What the request hook decides: go on (nothing), another address, an answer, changed headers, or a failure. A request
 * that goes to another address passes the hook again. That address may use one of the client's own schemes.
 */
export type RequestDecision =
  void | { redirect: string } | { respond: PageResponse } | { headers: Record<string, string> } | { fail: string };

/** What happens to the pages' requests. Listening costs a little time for each request. */
export interface SessionEvents {
  /** The request goes on at another address, because a server or the request hook has redirected it. */
  redirected: [request: RequestNotice];
  completed: [request: RequestNotice & { status: number; fromCache: boolean }];
  failed: [request: RequestNotice & { error: string; fromCache: boolean }];
  /**
   * An answer from this address has set or deleted cookies in the browser. The lines are its "Set-Cookie" headers, and
   * `sent` is the "Cookie" header of the request. Requests of strangers' frames are left out.
   */
  cookies: [url: string, lines: string[], sent: string];
}

/** The attribute is absent when the server did not set it; the browser then treats the cookie as "Lax". */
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
  /** Whether the browser can be asked now. Until the first page exists, all other calls wait for it. */
  isReady(): boolean;
  /** All cookies, or those that a request to the address would carry. */
  get(filter?: { url?: string; name?: string }): Promise<Cookie[]>;
  /** A cookie that has expired already deletes the one with the same name, domain and path. */
  set(cookie: CookieToSet): Promise<void>;
  /** Deletes all cookies of this name that a request to the address would carry. */
  remove(url: string, name: string): Promise<void>;
  clear(): Promise<void>;
  /** Resolves when all cookies are on the disk. */
  flush(): Promise<void>;
  /**
   * Names the store on the disk, or "" if there is none yet. It is another one if the browser may not know the cookies of
   * earlier starts.
   */
  store(): string;
}

/**
 * Answers requests of one of the client's own schemes, or redirects them. `url` is the scheme's own address, such as
 * "ashvane://host/path". The request fails when the handler returns null.
 */
export type SchemeHandler = (request: PageRequest) => Promise<SchemeAnswer> | SchemeAnswer;
type SchemeAnswer = PageResponse | { redirect: string } | null;

export interface HostSession extends Events<SessionEvents> {
  readonly cookies: HostCookies;
  /** Sets the one hook that every request of every page, frame and worker passes. Another call replaces it. */
  onRequest(hook: (request: PageRequest) => Promise<RequestDecision> | RequestDecision): void;
  handleScheme(scheme: string, handler: SchemeHandler): void;
  /**
   * Serves a folder as local pages, both under a name and under its absolute path. Only local pages and documents that
   * may speak to the client can read it.
   */
  serveFolder(folder: string, name?: string): void;
  /**
   * Names the folders whose files can be loaded by documents that may speak to the client, under their absolute paths
   * on the local origin. These files are never shown as pages. Another call replaces the list.
   */
  serveData(folders: () => readonly string[]): void;
  /** Pages get this text as the content of a file in a data folder, whether that file exists or not. */
  servePlaylist(path: string, text: string): void;
  /** The address under which pages reach a local file; the file must lie in a served folder. */
  fileUrl(path: string, search?: string): string;
  /** The file behind a local page's address; null for every other address. */
  filePath(url: string): string | null;
  /** Whether the address is a page loaded from disk. */
  isLocal(url: string): boolean;
  clearCache(): Promise<void>;
}

// --- system ----------------------------------------------------------------------------------------------------------

export interface HostDialogs {
  error(title: string, message: string): Promise<void>;
  /** Returns the chosen folder, or null if the pupil has cancelled. */
  pickFolder(options?: { title?: string; start?: string }): Promise<string | null>;
}

/** What the client asks of the system. The calls return true if the system could do it. */
export interface HostSystem {
  openPath(path: string): Promise<boolean>;
  openAddress(url: string): Promise<boolean>;
  showInFolder(path: string): Promise<boolean>;
  /** Whether this system can run installers of the client. */
  canInstall(): boolean;
  /** Starts an installer. Returns true once it runs; the person may have to agree first. */
  install(path: string): Promise<boolean>;
  /**
   * Gives an installed client its entry in the desktop's menu, and makes it the default handler of a URL scheme.
   * `command` starts the client, or hands the link to the client that runs already.
   */
  register(command: readonly string[], scheme?: string): Promise<boolean>;
}

export interface PowerEvents {
  'lock-screen': [];
  'unlock-screen': [];
  suspend: [];
  resume: [];
}

export interface HostPower extends Events<PowerEvents> {
  /** Keeps the display awake until `allowSleep` is called with the returned id. */
  preventSleep(): number;
  allowSleep(id: number): void;
  /** The ids that keep the display awake now. */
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
  /** The display on which the person works, that is, the one with the window in front. New windows open there. */
  present(): Display;
}

export interface HostShortcuts {
  /**
   * Registers keys that are held together, "Ctrl+Shift+I" or "Ctrl+J+K+L". They work while a window of the client has
   * the focus. A second registration of the same keys replaces the first.
   */
  register(keys: string, action: () => void): Unsubscribe;
}

export interface ProcessFigures {
  pid: number;
  type: 'browser' | 'page' | 'gpu' | 'utility';
  /** Percent of one core since the last call. */
  cpu: number;
  /** In kB. */
  workingSet: number;
  peakWorkingSet: number;
  privateBytes: number;
}

/**
 * Starts the client's side of a plug-in for one element of a page. `post` sends the element a "message" event. The
 * returned function gets what the page posts to the element.
 */
export type PluginStart = (post: (data: unknown) => void, sender: Sender) => (data: unknown) => void;

export interface HostPlugins {
  /** Serves `embed` elements of the type "application/x-ppapi-NAME". */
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
  /** Replaces the application's menu bar. */
  set(menus: readonly Menu[]): void;
}

export interface HostNetwork {
  /** Whether the machine has a network at all. */
  isOnline(): boolean;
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
  /** Records all that the engine does for this time and returns the file. Other recordings wait, and so does `pid`. */
  trace(ms: number): Promise<string>;
}
