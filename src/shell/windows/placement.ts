import { isDeepStrictEqual } from 'node:util';
import type { Protocol } from 'devtools-protocol';
import type { Rect, Size, WindowEvents, WindowOptions } from '../types';
import type { Desktop } from './desktop';
import { border, centered, limited, within, type Limits } from './geometry';
import type { BrowserWindow, WindowState } from './shellDocument';

/** If a window has kept its size for this long, the person has stopped changing it. */
const DRAWN_MS = 500;

type Change = Extract<keyof WindowEvents, 'maximize' | 'unmaximize' | 'minimize' | 'restore' | 'resize'>;

const defaults: Size = { width: 1070, height: 680 };

function changed(window: BrowserWindow, state: WindowState): void {
  if (state === 'normal' || state === 'maximized') window.wasMaximized = false;
  else if (window.state === 'maximized') window.wasMaximized = true;
  window.state = state;
}

/**
 * Place, size and state of a window. Callers give the size of the page's area, and the browser's border is added here.
 * The browser cannot hide a window, so a hidden window is kept minimised.
 */
export class Placement {
  visible: boolean;
  minimized = false;
  maximized = false;
  /** Whether the client has asked for full screen. */
  fullscreen: boolean;
  /** Set while the window is in full screen for a page, or as the person wishes. `maximized` keeps its value. */
  private imposed: 'page' | 'person' | null = null;
  private wasFullScreen = false;
  /** The browser has changed the window's state by itself and must be asked for it. */
  private isUnknown = false;
  private rect: Rect;
  private placed: boolean;
  private limits: Limits;
  private content: Size;
  /** Counts the sizes that the window's document has reported. */
  private reports = 0;
  private window: BrowserWindow | null = null;
  private applying: Promise<void> | null = null;
  private dirty = false;
  /** Resolves when the minimised window has the size and place that it was last given. */
  private laid: Promise<void> | undefined;
  /** The window has changed while `work` was busy with it. Either that work or the person has caused it. */
  private isUnseen = false;
  /** The client has given the window a new place. Otherwise the window stays where the person has moved it. */
  private isMoved = true;
  /** The window has been minimised, and nobody has drawn it to another size since it is back. */
  private isBack = false;
  /** The edges by which the person changes the window's size; the opposite edges stay. */
  private readonly drawnBy = { left: false, top: false };
  private drawing: NodeJS.Timeout | undefined;

  constructor(
    private readonly desktop: Desktop,
    options: WindowOptions,
    private readonly tell: (change: Change) => void,
    /** The person has brought up a window that should stay hidden. */
    private readonly sought = (): void => {},
  ) {
    const { minWidth = 0, minHeight = 0, maxWidth = Infinity, maxHeight = Infinity } = options;
    this.visible = options.show !== false;
    this.fullscreen = options.fullscreen ?? false;
    this.limits = { min: { width: minWidth, height: minHeight }, max: { width: maxWidth, height: maxHeight } };
    this.placed = options.x !== undefined || options.y !== undefined;
    this.rect = {
      x: options.x ?? 0,
      y: options.y ?? 0,
      // A size of 0 stands for the smallest allowed one, not for the default.
      width: options.width ?? defaults.width,
      height: options.height ?? defaults.height,
    };
    this.settle();
    const { width, height } = this.coming() ?? this.rect;
    this.content = { width, height };
  }

  isFullScreen = (): boolean => this.fullscreen || this.imposed !== null;

  bounds(): Rect {
    if (!this.isFullScreen() && !this.maximized) return { ...this.rect };
    const { x, y } = this.area();
    return { x, y, ...this.content };
  }

  contentSize(): [number, number] {
    return [this.content.width, this.content.height];
  }

  begin(window: BrowserWindow): void {
    this.window = window;
    // The displays may have become known only now.
    this.settle();
    this.setBounds({});
    const { min } = this.limits;
    // A page that needs more than the screen has gets at least the whole screen.
    if (this.rect.width < min.width || this.rect.height < min.height) this.set({ maximized: true });
    this.apply();
  }

  /** Gives a new window its first place: the one that the client wants, or else the middle of the screen. */
  private settle(): void {
    const area = this.placed ? this.area() : this.desktop.display().workArea;
    this.rect = limited(this.rect, this.limits, area);
    if (!this.placed) this.centerIn(area);
  }

  /** Resolves when the last change has been made. Then the browser's window is free for another one of the client's. */
  async letGo(): Promise<void> {
    clearTimeout(this.drawing);
    // What the browser still tells of the window must cause no further change.
    this.window = null;
    await this.applying;
    await this.laid;
  }

  /** Resolves when the browser's window has the wanted state. */
  async whenApplied(): Promise<void> {
    await this.applying;
  }

  setBounds(change: Partial<Rect>): void {
    const isMoved = change.x !== undefined || change.y !== undefined;
    this.placed ||= isMoved;
    this.isMoved ||= isMoved;
    const before = this.rect;
    const wanted = { ...before, ...change };
    this.rect = limited(wanted, this.limits, this.area(isMoved ? wanted : before));
    if (!this.isFullScreen() && !this.maximized) this.setContent(this.rect);
    // Without a change the browser gets no command, since what the person does during a command may go unnoticed.
    if (isMoved || this.rect.width !== before.width || this.rect.height !== before.height) this.apply();
  }

  /** The displays have changed. A window is never larger than its screen, and nothing of it may lie out of reach. */
  async fit(): Promise<void> {
    await this.learnPlace();
    if (!this.window) return;
    clearTimeout(this.drawing);
    const area = this.area();
    const { x, y, width, height } = within(limited(this.rect, this.limits, area), area);
    const isPlaced = x === this.rect.x && y === this.rect.y;
    this.setBounds({ width, height, ...(!isPlaced && { x, y }) });
    // Nobody else gives a maximised window its new size.
    if (this.desktop.isBare) this.apply();
  }

  center(): void {
    this.centerIn(this.area());
    this.apply();
  }

  private centerIn(area: Rect): void {
    this.rect = centered(this.rect, area);
    this.isMoved = true;
  }

  setLimits(limits: Partial<Limits>): void {
    this.limits = { ...this.limits, ...limits };
    this.setBounds({});
  }

  set(change: Partial<Pick<Placement, 'visible' | 'minimized' | 'maximized' | 'fullscreen'>>): void {
    const before = { minimized: this.minimized, maximized: this.maximized };
    Object.assign(this, change);
    if (change.fullscreen === false) this.imposed = null;
    if (this.maximized !== before.maximized) this.tell(this.maximized ? 'maximize' : 'unmaximize');
    if (this.minimized !== before.minimized) this.tell(this.minimized ? 'minimize' : 'restore');
    const coming = this.coming();
    if (coming) this.setContent(coming);
    this.apply();
  }

  /**
   * The page's size once a hidden window is shown maximised or in full screen. Until then the browser keeps it small.
   */
  private coming(): Size | undefined {
    if (this.visible || !(this.maximized || this.isFullScreen())) return undefined;
    const { size, workArea } = this.desktop.display(this.rect);
    return this.isFullScreen() ? size : workArea;
  }

  /** The browser has made the window full screen for a page. */
  pageEntered(): void {
    this.imposed = 'page';
    this.wasFullScreen = this.fullscreen;
    if (this.window) changed(this.window, 'fullscreen');
  }

  /** If the client has asked for full screen meanwhile, that was for the page, and ends with the page's full screen. */
  pageLeft(): void {
    this.imposed = null;
    this.fullscreen &&= this.wasFullScreen;
    this.isUnknown = true;
    this.apply();
  }

  /**
   * Asks for the size of a maximised window. The document of an earlier window may be maximised already, and then reports
   * no new size. A report that comes before the answer is handled is newer than the answer.
   */
  async measure(ask: () => Promise<[width: number, height: number]>): Promise<void> {
    const { reports } = this;
    const size = await ask();
    if (this.maximized && this.reports === reports) await this.takeSize(...size);
  }

  /** The page's area has another size, because of the client or of the person. */
  async resized(width: number, height: number): Promise<void> {
    this.reports++;
    await this.takeSize(width, height);
  }

  private async takeSize(width: number, height: number): Promise<void> {
    if (!this.coming() && this.setContent({ width, height })) await this.look();
  }

  /** The browser does not tell when the person moves a window. */
  async learnPlace(): Promise<void> {
    await this.applying;
    await this.look();
  }

  /** Asks the browser how the window is now: the person may have moved, minimised or brought back the window. */
  async look(): Promise<void> {
    if (this.applying && this.visible) {
      this.isUnseen = true;
      return;
    }
    await this.applying;
    if (!this.window) return;
    const bounds = await this.desktop.boundsOf(this.window);
    if (!this.window || !bounds) return;
    // Work has begun meanwhile, and the window may have changed since the answer.
    if (this.applying) return this.look();
    const state = bounds.windowState ?? 'normal';
    // Without a window manager no person can change a window, and the browser knows none of its states.
    if (this.desktop.isBare && state === 'normal') return;
    if (this.isHidden()) {
      // The task bar still shows the hidden window, and the person may have brought it up there.
      changed(this.window, state);
      if (state !== 'minimized') this.sought();
      return this.apply();
    }
    // The window may have left full screen before the page reports that it has left.
    if (this.imposed === 'page' && state !== 'minimized') return;
    // A held Escape key or the desktop has ended a full screen that only the client may end. `apply` restores it.
    if (this.fullscreen && this.window.state === 'fullscreen' && (state === 'normal' || state === 'maximized')) {
      changed(this.window, state);
      return this.apply();
    }
    const { left = 0, top = 0, width = 0, height = 0 } = bounds;
    const place = { x: left, y: top, width: width - border.width, height: height - border.height };
    if (state === 'normal') this.drawn(place);
    else if (state !== 'minimized' && this.area(place) !== this.area()) {
      // The person has taken the large window to another display, and there it is when it becomes small again.
      this.centerIn(this.area(place));
    }
    if (state === this.window.state) return;
    changed(this.window, state);
    if (state === 'fullscreen' && !this.fullscreen) this.imposed = 'person';
    if (state === 'minimized' || state === 'fullscreen') this.set({ minimized: state === 'minimized' });
    else this.set({ minimized: false, maximized: state === 'maximized', fullscreen: false });
  }

  /**
   * The person has moved the window or changed its size. The browser knows no limits for the size, so a window that
   * breaks them is put right once the person lets it go.
   */
  private drawn(rect: Rect): void {
    const before = this.rect;
    if (this.isBack) {
      const by = (side: keyof Rect): number => rect[side] - before[side];
      // Some desktops show no border around a minimised window. It comes back after the window, which is off by the
      // border until then. A size that the window got meanwhile grows by the border and has to be put right.
      if (by('width') === border.width && by('height') === border.height) {
        this.isMoved = true;
        return this.apply();
      }
      const isNear = Math.abs(by('x')) <= border.width / 2 && Math.abs(by('y')) <= border.height / 2;
      const keepsSize = by('width') === 0 && by('height') === 0;
      if (isNear && (keepsSize || (by('width') === -border.width && by('height') === -border.height))) return;
      this.isBack = keepsSize;
    }
    this.rect = rect;
    if (rect.width !== before.width) this.drawnBy.left = rect.x !== before.x;
    if (rect.height !== before.height) this.drawnBy.top = rect.y !== before.y;
    clearTimeout(this.drawing);
    const { width, height } = limited(rect, this.limits, this.area());
    if (width === rect.width && height === rect.height) return;
    const { left, top } = this.drawnBy;
    const place = { ...(left && { x: rect.x + rect.width - width }), ...(top && { y: rect.y + rect.height - height }) };
    this.drawing = setTimeout(() => this.setBounds({ width, height, ...place }), DRAWN_MS);
  }

  private setContent({ width, height }: Size): boolean {
    if (this.content.width === width && this.content.height === height) return false;
    this.content = { width, height };
    this.tell('resize');
    return true;
  }

  /** The part of the screen that is free for a window at this place. */
  private area = (place = this.rect): Rect => this.desktop.display(place).workArea;

  private isHidden = (): boolean => !this.visible && this.desktop.bringsBack;

  private wanted(): WindowState {
    if (this.isHidden() || this.minimized) return 'minimized';
    // Without a window manager the browser's full screen has the size that the window had before.
    if (this.isFullScreen()) return this.desktop.isBare && !this.imposed ? 'maximized' : 'fullscreen';
    return this.maximized ? 'maximized' : 'normal';
  }

  /** Brings the browser's window into the wanted state. Changes that come meanwhile are made in another round. */
  private apply(): void {
    if (!this.window) return;
    this.dirty = true;
    this.applying ??= this.work(this.window);
  }

  private async work(window: BrowserWindow): Promise<void> {
    // All changes of the same turn are made together.
    await Promise.resolve();
    const { desktop } = this;
    // Only a window that was normal before or has just been shown has left its former state for certain. Any other may
    // still be changing, which would look like a change by the person.
    let isSettled = true;
    while (this.dirty) {
      if (this.isUnknown) await this.learnState(window);
      this.dirty = false;
      const state = this.wanted();
      const before = window.state;
      const isKept = before === 'normal' || (before === 'maximized' && state === 'minimized');
      // A size that comes after the window is back would undo the one that the window gets now.
      if (before === 'minimized' && state !== 'minimized') await this.laid;
      if (state !== before && !isKept) {
        await desktop.put(window, { windowState: 'normal' });
        await desktop.whenLeft(window, before);
      }
      // A window that was maximised before it was minimised or in full screen comes back maximised, and has to be made
      // normal first. Any other window is left alone: its page may have asked for full screen again, which a command
      // would end.
      const isBack = (before === 'minimized' || before === 'fullscreen') && state === 'normal';
      if (isBack && (await desktop.boundsOf(window))?.windowState === 'maximized') {
        if (!window.wasMaximized) {
          // The person has maximised the window as soon as it could be seen.
          changed(window, 'maximized');
          this.set({ maximized: true });
          continue;
        }
        await desktop.put(window, { windowState: 'normal' });
        await desktop.whenLeft(window, 'maximized');
      }
      // A minimised window gets its size and place now, so that it has them when it is shown again.
      if (state === 'normal' || (state === 'minimized' && before === 'normal' && !window.lay)) {
        const now = await desktop.boundsOf(window);
        if (state === 'normal' && now?.windowState === 'minimized') {
          // The person has minimised the window as soon as it was back.
          changed(window, 'minimized');
          this.set({ minimized: true });
          continue;
        }
        // A needless command could still bring back a window that the person minimises at this moment.
        const bounds = { ...this.place(), ...this.outerSize() };
        if (!isDeepStrictEqual({ ...now, ...bounds }, now)) await desktop.put(window, bounds);
      }
      if (state !== 'normal' && (state !== before || desktop.isBare)) {
        // The desktop fills the display on which the window lies.
        if (this.isMoved && state !== 'minimized' && (await this.isElsewhere(window)))
          await desktop.put(window, this.place());
        // Until the window is maximised, it looks as if the person had made it small again.
        const isDone = await desktop.change(window, state, () => this.dirty);
        if (!isDone) await desktop.put(window, this.ownPlace(state));
      }
      changed(window, state);
      this.isBack = state === 'normal' && (before === 'minimized' || this.isBack);
      isSettled = state === 'normal' && (before === 'minimized' || (isSettled && before === 'normal'));
      if (state === 'minimized') this.lay(window);
    }
    this.applying = null;
    if (this.isUnseen && isSettled) void this.look().catch(() => {});
    this.isUnseen = false;
  }

  private async learnState(window: BrowserWindow): Promise<void> {
    this.isUnknown = false;
    changed(window, (await this.desktop.boundsOf(window))?.windowState ?? window.state);
  }

  private async isElsewhere(window: BrowserWindow): Promise<boolean> {
    const { left: x, top: y, width, height } = (await this.desktop.boundsOf(window)) ?? {};
    const isKnown = x !== undefined && y !== undefined && width !== undefined && height !== undefined;
    return isKnown && this.area({ x, y, width, height }) !== this.area();
  }

  /**
   * The place that stands for a state which nobody has given to the window: the whole screen with the border outside, or
   * beside the screen.
   */
  private ownPlace(state: WindowState): Protocol.Browser.Bounds {
    this.isMoved = true;
    if (state === 'minimized') {
      const { width, height } = this.outerSize();
      if (!this.visible) return { left: -width, width, height };
      // There is no task bar with which the person could bring the window back.
      this.set({ minimized: false });
      return {};
    }
    const { x, y, width, height } = this.area();
    return {
      left: x - border.width / 2,
      top: y - border.height / 2,
      width: width + border.width,
      height: height + border.height,
    };
  }

  /**
   * Gives a minimised window its size for later. The browser first brings a window back as it was and only then makes
   * it full screen, so the window fills the screen already.
   */
  private lay(window: BrowserWindow): void {
    if (this.isFullScreen()) {
      const area = this.area();
      this.laid = window.lay?.(area, area);
      this.isMoved = true;
    } else if (!this.maximized) this.laid = window.lay?.(this.outerSize(), this.isMoved ? this.rect : undefined);
  }

  private place(): Protocol.Browser.Bounds {
    if (!this.isMoved) return {};
    this.isMoved = false;
    return { left: this.rect.x, top: this.rect.y };
  }

  private outerSize(): Size {
    return { width: this.rect.width + border.width, height: this.rect.height + border.height };
  }
}
