import { setTimeout as pause } from 'node:timers/promises';
import { HANGS_AFTER_MS } from '../browser/patience';
import { BrowserGone } from '../browser/pipe';
import { Emitter } from '../events';
import { complain } from '../faults';
import { type DragRegion, LOCAL_BLANK } from '../inBrowser/protocol';
import type { Shell } from '../inBrowser/shell';
import { Page } from '../pages/page';
import type { PageServices } from '../pages/page';
import type { HostView, HostWindow, Rect, ViewOptions, WindowEvents, WindowOptions } from '../types';
import type { Desktop } from './desktop';
import type { Frames, SpareFrame } from './frames';
import { Keyboard } from './keyboard';
import { LeavingPages } from './leavingPages';
import { PageFullScreen } from './pageFullScreen';
import { Placement } from './placement';
import type { ShellDocument } from './shellDocument';
import type { ShellDocuments } from './shellDocuments';
import { View } from './view';

export interface WindowServices extends PageServices {
  documents: ShellDocuments;
  frames: Frames;
  desktop: Desktop;
  /** Asks the browser for the displays, by the session of a window's document. */
  readDisplays(session: string): Promise<void>;
  /** The window's document is ready, and from now on its notices are for this window. */
  opened(window: Window, document: ShellDocument): void;
  focused(window: Window): void;
  isFocused(window: Window): boolean;
  /** The person looks for the client, and has brought up a window that should stay hidden. */
  sought(): void;
  closed(window: Window): void;
}

/** A frame is made ahead only after this time, so that it does not delay what has just been shown. */
const SPARE_AFTER_MS = 300;

let lastId = 0;

export class Window extends Emitter<WindowEvents> implements HostWindow {
  readonly id = ++lastId;
  readonly page: Page;
  readonly pageFullScreen: PageFullScreen;
  readonly keyboard = new Keyboard((page = this.page) => this.shell('focus', page.name));
  /** True for a window that was shown and is hidden now, false for one that has not been shown yet. */
  isPutAway = false;
  /** Resolves when a window that opened out of sight has drawn itself. */
  drawn: Promise<unknown> = Promise.resolve();
  private readonly placement: Placement;
  private readonly options: WindowOptions;
  /** All views whose page lives. Those in `order` are attached, the lowest first. */
  private readonly living = new Set<View>();
  private order: View[] = [];
  private readonly leaving = new LeavingPages();
  private readonly closed = this.next('closed');
  private document: ShellDocument | null = null;
  private readonly work: Promise<void>;
  /** A frame for the next local view. */
  private spare?: SpareFrame;
  private restack = false;
  private gone = false;
  private isPainted = false;

  constructor(
    private readonly services: WindowServices,
    options: WindowOptions,
  ) {
    super();
    this.options = { ...options };
    this.placement = new Placement(
      services.desktop,
      options,
      (change) => {
        if (change === 'resize') {
          for (const view of this.living) view.windowResized();
          if (!this.isVisible()) this.shell('hold', this.page.name, ...this.contentSize());
        }
        if (change === 'minimize') this.endPageFullScreen();
        if (change === 'maximize') this.measure();
        this.emit(change);
      },
      () => services.sought(),
    );
    this.pageFullScreen = new PageFullScreen(this.placement);
    this.page = new Page(this, services, options.page ?? {}, true);
    this.page.on('load-stopped', () => {
      // A hidden window whose page must not stay empty is ready only when that page has something to show.
      if (this.isInSight() || !options.page?.showWithinMs) this.painted(this.page);
    });
    this.work = this.open();
    this.work.catch((error: Error) => {
      // The person may have closed the window before it was ready, which is no fault.
      if (!(error instanceof BrowserGone)) this.complain('open', error);
      this.lost();
    });
  }

  private async open(): Promise<void> {
    const { document, frame } = await this.services.documents.open((window) => this.placement.begin(window));
    this.document = document;
    this.services.opened(this, document);
    if (this.gone) return this.giveBack(document);
    const { title, backgroundColor, shade = 0.7 } = this.options;
    await Promise.all([
      document.call('title', title ?? ''),
      document.call('ground', backgroundColor ?? ''),
      document.call('shade', shade),
      this.begin(document, this.page, null, frame),
      this.isVisible() || document.call('hold', this.page.name, ...this.contentSize()),
    ]);
    if (this.gone) return;
    if (this.placement.visible) this.emit('show');
    else this.draw(document);
  }

  /** A hidden window draws only for a picture. Its last drawing is seen for a moment when it is shown. */
  private draw({ session }: ShellDocument): void {
    const picture = this.services.pipe.send('Page.captureScreenshot', { format: 'jpeg', quality: 0 }, session);
    this.drawn = picture.catch(() => {});
  }

  private async begin(document: ShellDocument, page: Page, bounds: Rect | null, spare?: SpareFrame): Promise<void> {
    const { frames } = this.services;
    const beginIn = async (frame: Promise<string>): Promise<void> => {
      const late = pause(HANGS_AFTER_MS, undefined, { ref: false }).then(() => {
        throw new Error('the process of the frame hangs');
      });
      const targetId = await Promise.race([frame, late]);
      if (!page.isDestroyed()) await page.begin(targetId);
    };
    try {
      await beginIn(spare ? frames.give(document, spare, page, bounds) : frames.add(document, page, bounds));
    } catch {
      if (page.isDestroyed()) return;
      // Only the frame's process has ended, or hangs.
      await beginIn(frames.replace(document, page.name, page, bounds));
    }
  }

  /** Calls a function of the window's document. The call is dropped if the window has closed meanwhile. */
  shell<Name extends keyof Shell>(name: Name, ...args: Parameters<Shell[Name]>): void {
    void this.tryToAsk(name, ...args);
  }

  /** Like `ask`, but returns undefined if the call has failed or the window has closed. */
  private async tryToAsk<Name extends keyof Shell>(
    name: Name,
    ...args: Parameters<Shell[Name]>
  ): Promise<Awaited<ReturnType<Shell[Name]>> | undefined> {
    try {
      await this.work;
      return this.gone ? undefined : await this.document?.call(name, ...args);
    } catch (error) {
      this.complain(name, error as Error);
      return undefined;
    }
  }

  private measure(): void {
    this.placement
      .measure(async () => (await this.openDocument()).call('size'))
      .catch((error: Error) => this.complain('size', error));
  }

  /** The loss of the browser is reported once, elsewhere, and not for each call that it has cut off. */
  private complain(call: string, error: Error): void {
    if (!this.gone && !this.services.pipe.closed) complain(`window ${this.id}, ${call}: ${error.message}`);
  }

  private async openDocument(): Promise<ShellDocument> {
    await this.work;
    if (!this.document || this.gone) throw new Error('the window has closed');
    return this.document;
  }

  async shellSession(): Promise<string> {
    return (await this.openDocument()).session;
  }

  /** Like `shell`, but returns the result of the call. */
  async ask<Name extends keyof Shell>(
    name: Name,
    ...args: Parameters<Shell[Name]>
  ): Promise<Awaited<ReturnType<Shell[Name]>>> {
    return (await this.openDocument()).call(name, ...args);
  }

  // --- views -----------------------------------------------------------------------------------------------------------

  views = (): HostView[] => [...this.order];

  createView(options: ViewOptions = {}): HostView {
    const view = new View(this, this.services, options);
    this.living.add(view);
    void this.work
      .then(() => {
        if (!this.document || !this.living.has(view)) return;
        return this.begin(this.document, view.page, view.bounds(), this.spareFor(view.page));
      })
      .catch((error: Error) => {
        if (this.living.has(view)) this.complain(`view ${view.page.id}`, error);
      });
    if (options.isClickedThrough) view.letClicksThrough(true);
    return view;
  }

  prepareView(): void {
    const prepare = (): void => {
      if (this.document && !this.gone) this.spare ??= this.services.frames.prepare(this.document);
    };
    setTimeout(prepare, SPARE_AFTER_MS).unref();
  }

  private spareFor(page: Page): SpareFrame | undefined {
    if (page.blank() !== LOCAL_BLANK) return undefined;
    // After one dialog or toast comes another.
    page.once('load-stopped', () => this.prepareView());
    const { spare } = this;
    this.spare = undefined;
    return spare;
  }

  attach(view: HostView): void {
    if (!this.living.has(view as View)) return;
    this.order = [...this.order.filter((other) => other !== view), view as View];
    // Under a view the window's own page may stay empty.
    this.page.loads.shown();
    if (!this.isInSight()) void (view as View).page.loads.idle().then(() => this.page.painted());
    this.stack();
  }

  detach(view: HostView): void {
    if (!this.order.includes(view as View)) return;
    this.order = this.order.filter((other) => other !== view);
    this.keyboard.leave((view as View).page);
    this.stack();
  }

  setOrder(views: HostView[]): void {
    const known = views.filter((view) => this.order.includes(view as View)) as View[];
    this.order = [...this.order.filter((view) => !known.includes(view)), ...known];
    this.stack();
  }

  /** Returns the window's size at the moment when the view got its place. */
  place(view: View): Promise<[width: number, height: number] | undefined> {
    return this.tryToAsk('place', view.page.name, view.bounds());
  }

  removeView(view: View): void {
    if (!this.living.delete(view)) return;
    this.order = this.order.filter((other) => other !== view);
    this.leaving.add(view.page, this.document);
    this.keyboard.leave(view.page);
    this.stack();
  }

  /** Sends the order once for all changes of the same turn. */
  private stack(): void {
    if (this.restack) return;
    this.restack = true;
    queueMicrotask(() => {
      this.restack = false;
      this.shell('stack', [this.page.name, ...this.order.map((view) => view.page.name)]);
    });
  }

  // --- closing ---------------------------------------------------------------------------------------------------------

  /** The window's own cross leads here, too. */
  close(): void {
    if (this.gone) return;
    let refused = false;
    this.emit('close', { preventDefault: () => (refused = true) });
    if (!refused) this.destroy();
  }

  /** The browser has lost the window. The "close" listeners are still called, though it is too late to refuse. */
  lost(): void {
    // Without a browser the client ends, with all its windows.
    if (this.services.pipe.closed) return;
    this.close();
    this.destroy();
  }

  destroy(): void {
    if (this.gone) return;
    this.gone = true;
    this.pageFullScreen.set();
    this.placement.set({ visible: false });
    const { document } = this;
    for (const page of this.allPages()) this.leaving.add(page, document);
    this.living.clear();
    this.order = [];
    void this.leaving.allGone().finally(() => {
      if (document) void this.giveBack(document);
      this.services.closed(this);
      this.emit('closed');
    });
  }

  /** The hidden document is kept for another window, unless it would stay in sight. */
  private giveBack(document: ShellDocument): Promise<void> {
    document.isUnwanted ||= !this.services.desktop.bringsBack;
    return this.services.documents.giveBack(document, () => this.placement.letGo());
  }

  whenClosed = (): Promise<unknown> => this.closed;
  isDestroyed = (): boolean => this.gone;

  // --- place and state -------------------------------------------------------------------------------------------------

  show(): void {
    if (this.gone) return;
    this.isPutAway = false;
    if (this.placement.visible) return this.focus();
    this.placement.set({ visible: true });
    if (this.placement.maximized) this.measure();
    this.emit('show');
    this.focus();
  }

  hide(): void {
    if (!this.placement.visible) return;
    this.isPutAway = true;
    this.endPageFullScreen();
    this.placement.set({ visible: false });
    this.emit('hide');
  }

  focus(): void {
    const raise = (): void => {
      if (this.document && this.isInSight())
        this.services.pipe.tell('Page.bringToFront', undefined, this.document.session);
    };
    this.work.then(raise, () => {});
    this.services.focused(this);
  }

  isVisible = (): boolean => this.placement.visible && !this.gone;
  isInSight = (): boolean => this.isVisible() && !this.isMinimized();
  bounds = (): Rect => this.placement.bounds();
  contentSize = (): [number, number] => this.placement.contentSize();
  isMaximized = (): boolean => this.placement.maximized;
  isMinimized = (): boolean => this.placement.minimized;
  isFullScreen = (): boolean => this.placement.isFullScreen();
  state = (): Readonly<WindowOptions> => ({ ...this.options, ...this.bounds(), show: this.isVisible() });

  setBounds = (bounds: Partial<Rect>): void => this.placement.setBounds(bounds);
  center = (): void => this.placement.center();
  maximize = (): void => this.placement.set({ maximized: true, minimized: false });
  minimize = (): void => this.placement.set({ minimized: true });

  unmaximize(): void {
    this.setFullScreen(false);
    this.placement.set({ maximized: false });
  }

  setFullScreen(on: boolean): void {
    if (!on) this.endPageFullScreen();
    this.placement.set({ fullscreen: on });
  }

  endPageFullScreen(): void {
    // This also reaches a page whose full screen has not been reported yet.
    this.shell('endFullScreen');
    this.pageFullScreen.set();
  }

  /**
   * Has the browser tell the window's document its size again. Until it does, the document goes on showing a page that
   * has left the full screen over the whole window. A maximised window may have the same size as before.
   */
  async repeatSize(): Promise<void> {
    await this.placement.whenApplied();
    if (!this.isMaximized() || !this.isInSight()) return;
    const size = await this.tryToAsk('size');
    if (!size || !this.document) return;
    const { session } = this.document;
    const metrics = { width: size[0], height: size[1], deviceScaleFactor: 0, mobile: false };
    this.services.pipe.tell('Emulation.setDeviceMetricsOverride', metrics, session);
    this.services.pipe.tell('Emulation.clearDeviceMetricsOverride', undefined, session);
  }

  restore(): void {
    if (this.placement.minimized) this.placement.set({ minimized: false });
    else this.placement.set({ maximized: false });
  }

  setMinimumSize(width: number, height: number): void {
    this.placement.setLimits({ min: { width, height } });
  }

  setMaximumSize(width: number, height: number): void {
    this.placement.setLimits({ max: { width: width || Infinity, height: height || Infinity } });
  }

  setTitle(title: string): void {
    this.options.title = title;
    this.shell('title', title);
  }

  setBackgroundColor(color: string): void {
    this.options.backgroundColor = color;
    this.shell('ground', color);
  }

  // The browser does not know these settings. All but `movable` are only kept, for callers and tests.
  setResizable = (on: boolean): void => void (this.options.resizable = on);
  setMovable(on: boolean): void {
    this.options.movable = on;
    this.drag(this.page, this.page.dragRegions);
  }
  setSkipTaskbar = (on: boolean): void => void (this.options.skipTaskbar = on);
  setIcon = (file: string): void => void (this.options.icon = file);

  nativeHandle(): Buffer {
    const handle = Buffer.alloc(4);
    handle.writeInt32LE(this.document?.window.windowId ?? this.id);
    return handle;
  }

  // --- what the page and the browser say -------------------------------------------------------------------------------

  drag(page: Page, regions: DragRegion[]): void {
    page.dragRegions = regions;
    this.shell('drag', page.name, this.options.movable === false ? [] : regions);
  }

  resized = (width: number, height: number): void => void this.placement.resized(width, height).catch(() => {});
  /** The screen has changed, or the person has taken the window to another one. */
  screenChanged(): void {
    const learn = async (): Promise<void> => {
      await this.services.readDisplays(await this.shellSession());
      await this.placement.learnPlace();
    };
    // The window may close meanwhile.
    learn().catch(() => {});
  }
  fit = (): void => void this.placement.fit().catch(() => {});
  look = (): void => void this.placement.look().catch(() => {});

  /** The person has come back from another window, perhaps from that of another program. */
  cameBack(): void {
    // A minimised window that comes back emits "restore". If a "focus" listener changed the window before that, the
    // placement would not notice that it is back.
    if (!this.isInSight()) return;
    if (this.services.isFocused(this)) this.emit('focus');
    else this.services.focused(this);
  }

  painted(page: Page): void {
    if (this.isPainted || page !== this.page) return;
    this.isPainted = true;
    this.emit('ready-to-show');
  }

  /** The page of that name, the window's own or a view's. */
  pageNamed(name: string): Page | undefined {
    return [this.page, ...[...this.living].map((view) => view.page)].find((page) => page.name === name);
  }

  allPages(): Page[] {
    return [this.page, ...[...this.living].map((view) => view.page)];
  }
}
