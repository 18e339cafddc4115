import { setTimeout as pause } from 'node:timers/promises';
import type { Protocol } from 'devtools-protocol';
import type { Pipe } from '../browser/pipe';
import type { Display, Rect, Size, WindowEvents, WindowOptions } from '../types';
import type { BrowserWindow, WindowState } from './shellDocument';

/** A busy desktop can take many seconds to bring a window back. One that has not done it by then is not going to. */
const RESTORE_MS = 20_000;

/** A window that has kept its size for so long is not being drawn larger or smaller any more. */
const DRAWN_MS = 500;

type Change = Extract<keyof WindowEvents, 'maximize' | 'unmaximize' | 'minimize' | 'restore' | 'resize'>;

/** What the browser draws around a window's page. */
export const border: Size = { width: 8, height: 8 };

const defaults: Size = { width: 1070, height: 680 };

function changed(window: BrowserWindow, state: WindowState): void {
  if (state === 'normal' || state === 'maximized') window.wasMaximized = false;
  else if (window.state === 'maximized') window.wasMaximized = true;
  window.state = state;
}

/**
 * Where a window stands and in which state. Callers speak of the page's area; the browser's border is added here.
 * The browser hides no window: a hidden one is kept minimised.
 */
export class Placement {
  visible: boolean;
  minimized = false;
  maximized = false;
  /** As the client has asked for it. */
  fullscreen: boolean;
  /** Full screen that the browser has brought about, for a page or for the person. The state below it stays as it is. */
  private imposed: 'page' | 'person' | null = null;
  private wasFullScreen = false;
  /** The browser has changed the window's state by itself. */
  private isUnknown = false;
  private rect: Rect;
  private placed: boolean;
  private limits: { min: Size; max: Size };
  private content: Size;
  private window: BrowserWindow | null = null;
  private applying: Promise<void> | null = null;
  private dirty = false;
  /** The window has changed while it was being brought to what is wanted: by that, or by the person. */
  private isUnseen = false;
  /** The window is to go to its place. Otherwise it stays where the person has moved it. */
  private isMoved = true;
  /** By which edges the person draws the window; the opposite ones stay. */
  private readonly drawnBy = { left: false, top: false };
  private drawing: NodeJS.Timeout | undefined;

  constructor(
    private readonly pipe: Pipe,
    options: WindowOptions,
    private readonly display: () => Pick<Display, 'size' | 'workArea'>,
    private readonly tell: (change: Change) => void,
    /** The person has brought back a window that is to be out of sight. */
    private readonly sought = (): void => {},
  ) {
    const { minWidth = 0, minHeight = 0, maxWidth = Infinity, maxHeight = Infinity } = options;
    this.visible = options.show !== false;
    this.fullscreen = options.fullscreen ?? false;
    this.limits = { min: { width: minWidth, height: minHeight }, max: { width: maxWidth, height: maxHeight } };
    this.placed = options.x !== undefined || options.y !== undefined;
    this.rect = this.limited({
      x: options.x ?? 0,
      y: options.y ?? 0,
      // Asking for nothing gives the smallest allowed size.
      width: options.width ?? defaults.width,
      height: options.height ?? defaults.height,
    });
    if (!this.placed) this.center();
    const { width, height } = this.coming() ?? this.rect;
    this.content = { width, height };
  }

  isFullScreen = (): boolean => this.fullscreen || this.imposed !== null;

  bounds(): Rect {
    if (!this.isFullScreen() && !this.maximized) return { ...this.rect };
    const { x, y } = this.display().workArea;
    return { x, y, ...this.content };
  }

  contentSize(): [number, number] {
    return [this.content.width, this.content.height];
  }

  begin(window: BrowserWindow): void {
    this.window = window;
    if (!this.placed) this.center();
    this.apply();
  }

  /** Ends when the last change has been made: the browser's window is free then. */
  async letGo(): Promise<void> {
    clearTimeout(this.drawing);
    await this.applying;
    this.window = null;
  }

  setBounds(change: Partial<Rect>): void {
    const isMoved = change.x !== undefined || change.y !== undefined;
    this.placed ||= isMoved;
    this.isMoved ||= isMoved;
    const before = this.rect;
    this.rect = this.limited({ ...before, ...change });
    if (!this.isFullScreen() && !this.maximized) this.setContent(this.rect);
    // Without a change the browser is left alone: what the person does to the window meanwhile would go unseen.
    if (isMoved || this.rect.width !== before.width || this.rect.height !== before.height) this.apply();
  }

  center(): void {
    const area = this.display().workArea;
    this.rect.x = Math.round(area.x + Math.max(0, area.width - this.rect.width) / 2);
    this.rect.y = Math.round(area.y + Math.max(0, area.height - this.rect.height) / 2);
    this.isMoved = true;
    this.apply();
  }

  setLimits(limits: { min?: Size; max?: Size }): void {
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

  /** What the page's area will be once a window shows that is out of sight: until then the browser leaves it small. */
  private coming(): Size | undefined {
    if (this.visible || !(this.maximized || this.isFullScreen())) return undefined;
    const { size, workArea } = this.display();
    return this.isFullScreen() ? size : workArea;
  }

  /** The browser has made the window full screen for a page. */
  pageEntered(): void {
    this.imposed = 'page';
    this.wasFullScreen = this.fullscreen;
    if (this.window) changed(this.window, 'fullscreen');
  }

  /** A full screen that was asked for meanwhile was for the page, and ends with it. */
  pageLeft(): void {
    this.imposed = null;
    this.fullscreen &&= this.wasFullScreen;
    this.isUnknown = true;
    this.apply();
  }

  /** The page's area has another size: by our doing, or by the person's. */
  async resized(width: number, height: number): Promise<void> {
    if (!this.coming() && this.setContent({ width, height })) await this.look();
  }

  /** The person may have moved, minimised or brought back the window. */
  async look(): Promise<void> {
    if (this.applying && this.visible) {
      this.isUnseen = true;
      return;
    }
    await this.applying;
    if (!this.window) return;
    const { targetId } = this.window;
    const { bounds } = await this.pipe.send('Browser.getWindowForTarget', { targetId });
    if (this.applying) return;
    const state = bounds.windowState ?? 'normal';
    if (!this.visible) {
      // Brought back from the task bar, where the browser still shows it.
      changed(this.window, state);
      if (state !== 'minimized') this.sought();
      return this.apply();
    }
    // The window may be back before the page has told that it has left.
    if (this.imposed === 'page' && state !== 'minimized') return;
    // A held Escape or the desktop has ended what only the client may end.
    if (this.fullscreen && this.window.state === 'fullscreen' && (state === 'normal' || state === 'maximized')) {
      changed(this.window, state);
      return this.apply();
    }
    const { left = 0, top = 0, width = 0, height = 0 } = bounds;
    if (state === 'normal') {
      this.drawn({ x: left, y: top, width: width - border.width, height: height - border.height });
    }
    if (state === this.window.state) return;
    changed(this.window, state);
    if (state === 'fullscreen' && !this.fullscreen) this.imposed = 'person';
    if (state === 'minimized' || state === 'fullscreen') this.set({ minimized: state === 'minimized' });
    else this.set({ minimized: false, maximized: state === 'maximized', fullscreen: false });
  }

  /** The browser knows no limits for a window: one that is drawn beyond them goes back once the person lets it go. */
  private drawn(rect: Rect): void {
    const before = this.rect;
    this.rect = rect;
    if (rect.width !== before.width) this.drawnBy.left = rect.x !== before.x;
    if (rect.height !== before.height) this.drawnBy.top = rect.y !== before.y;
    clearTimeout(this.drawing);
    const { width, height } = this.limited(rect);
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

  private limited(rect: Rect): Rect {
    const { min, max } = this.limits;
    return {
      ...rect,
      width: Math.max(1, min.width, Math.min(max.width, Math.round(rect.width))),
      height: Math.max(1, min.height, Math.min(max.height, Math.round(rect.height))),
    };
  }

  private wanted(): WindowState {
    if (!this.visible || this.minimized) return 'minimized';
    if (this.isFullScreen()) return 'fullscreen';
    return this.maximized ? 'maximized' : 'normal';
  }

  /** Brings the browser's window to what is wanted now; changes that come meanwhile are taken in another round. */
  private apply(): void {
    if (!this.window) return;
    this.dirty = true;
    this.applying ??= this.work(this.window);
  }

  private async work(window: BrowserWindow): Promise<void> {
    // Changes that are made in one go are one change.
    await Promise.resolve();
    const put = (bounds: Protocol.Browser.Bounds): Promise<void> =>
      // The window may close at any moment.
      this.pipe.send('Browser.setWindowBounds', { windowId: window.windowId, bounds }).catch(() => {});
    // A window that has just been shown has left its former state for certain. Any other may still be on its way to the new
    // one, and would seem to have been changed by the person.
    let isShown = false;
    while (this.dirty) {
      if (this.isUnknown) await this.learnState(window);
      this.dirty = false;
      const state = this.wanted();
      const before = window.state;
      const isKept = before === 'normal' || (before === 'maximized' && state === 'minimized');
      if (state !== before && !isKept) {
        await put({ windowState: 'normal' });
        await this.whenLeft(window, before);
      }
      // A window that was maximised before it was minimised or full screen has come back maximised. Any other one is left
      // alone: its page may have asked for full screen again, which would end by it.
      const isBack = (before === 'minimized' || before === 'fullscreen') && state === 'normal';
      if (isBack && (await this.stateOf(window)) === 'maximized') {
        if (!window.wasMaximized) {
          // It was the person, as soon as the window could be seen.
          changed(window, 'maximized');
          this.set({ maximized: true });
          continue;
        }
        await put({ windowState: 'normal' });
        await this.whenLeft(window, 'maximized');
      }
      // A minimised one too has its size and place already when it comes into sight again.
      if (state === 'normal' || (state === 'minimized' && before === 'normal' && !window.lay))
        await put({ ...this.place(), ...this.outerSize() });
      if (state !== 'normal' && state !== before) await put({ windowState: state });
      // Until then it looks as if the person had made it small again.
      if (state === 'maximized' && state !== before) await this.whenLeft(window, 'normal', () => this.dirty);
      changed(window, state);
      isShown = state === 'normal' && (isShown || before === 'minimized');
      if (state === 'minimized') this.lay(window);
    }
    this.applying = null;
    if (this.isUnseen && isShown) void this.look().catch(() => {});
    this.isUnseen = false;
  }

  private async learnState(window: BrowserWindow): Promise<void> {
    this.isUnknown = false;
    changed(window, (await this.stateOf(window)) ?? window.state);
  }

  /** A desktop takes its time to bring a window back; until then the browser refuses it any other state or size. */
  private async whenLeft(window: BrowserWindow, state: WindowState, isEnough = () => false): Promise<void> {
    const until = Date.now() + RESTORE_MS;
    while ((await this.stateOf(window)) === state && !isEnough() && Date.now() < until) await pause(5);
  }

  private async stateOf({ windowId }: BrowserWindow): Promise<WindowState | undefined> {
    const answer = await this.pipe.send('Browser.getWindowBounds', { windowId }).catch(() => null);
    return answer?.bounds.windowState;
  }

  /** The browser brings a minimised window back as it was, and only then to full screen: it fills the screen already. */
  private lay(window: BrowserWindow): void {
    if (this.isFullScreen()) {
      const { workArea } = this.display();
      window.lay?.(workArea, workArea);
      this.isMoved = true;
    } else if (!this.maximized) window.lay?.(this.outerSize(), this.isMoved ? this.rect : undefined);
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
