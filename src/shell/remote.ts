import type { Pipe } from './browser/pipe';
import { consoleLine, exceptionLine } from './pages/console';
import type { Page } from './pages/page';
import type { ConsoleLine, HostWindow, Rect } from './types';
import { takePicture } from './windows/pictures';
import type { Window } from './windows/window';
import type { Windows } from './windows/windows';

const modifierBits: Record<string, number> = { Alt: 1, Ctrl: 2, Meta: 4, Shift: 8 };

const codeOf = (key: string): string => {
  if (key === ' ') return 'Space';
  if (/^[a-z]$/i.test(key)) return `Key${key.toUpperCase()}`;
  return /^\d$/.test(key) ? `Digit${key}` : key;
};

/** Key codes of keys that write no text. The browser needs them. */
const virtualKeys: Record<string, number> = {
  Enter: 13,
  Escape: 27,
  Tab: 9,
  Backspace: 8,
  Delete: 46,
  ArrowLeft: 37,
  ArrowUp: 38,
  ArrowRight: 39,
  ArrowDown: 40,
};

/** Sees and does what a person could: pictures of windows, keys, mouse. Only the control channel uses it. */
export class Remote {
  constructor(
    private readonly pipe: Pipe,
    private readonly windows: Windows,
  ) {}

  /** Reports what a developer's console would show as a fault: uncaught errors and warnings of Vue, in any frame. */
  onFault(listener: (fault: string) => void): void {
    const tell = ({ message, source }: ConsoleLine): void => listener(`${message} (${source})`);
    this.pipe.on('Runtime.exceptionThrown', ({ exceptionDetails }) => tell(exceptionLine(exceptionDetails)));
    this.pipe.on('Runtime.consoleAPICalled', (notice) => {
      if (String(notice.args[0]?.value).startsWith('[Vue ')) tell(consoleLine(notice));
    });
  }

  page(id: number): Page {
    const page = this.windows.pageById(id);
    if (!page) throw new Error(`no page ${id}`);
    return page;
  }

  window(id: number): Window {
    const window = this.windows.all().find((one) => one.id === id);
    if (!window) throw new Error(`no window ${id}`);
    return window;
  }

  /** Takes a picture of the whole window, with all views in it. */
  async picture(window: HostWindow, rect?: Rect): Promise<Buffer> {
    const session = await (window as Window).shellSession();
    return takePicture(this.pipe, window as Window, session, { rect });
  }

  /** Does what the window's own cross does. */
  async pressCross(window: HostWindow): Promise<void> {
    this.pipe.tell('Page.close', undefined, await (window as Window).shellSession());
  }

  crash(page: Page): void {
    page.endProcess();
  }

  /**
   * Ends the process of the window's document, which holds all its pages. The whole browser would crash if a picture of
   * the document were being taken.
   */
  async crashDocument(window: HostWindow): Promise<void> {
    const session = await (window as Window).shellSession();
    await (window as Window).drawn;
    this.pipe.tell('Page.crash', undefined, session);
  }

  async mouse(window: HostWindow, x: number, y: number, type = 'click'): Promise<void> {
    const session = await (window as Window).shellSession();
    // "again" is the second half of a double click.
    const count = type === 'again' ? 2 : 1;
    // "down" begins a drag, and "drop" ends it.
    const isHeld = type === 'drop';
    const button = type === 'middle' ? 'middle' : 'left';
    const send = (kind: 'mouseMoved' | 'mousePressed' | 'mouseReleased'): Promise<void> =>
      this.pipe.send(
        'Input.dispatchMouseEvent',
        {
          type: kind,
          x,
          y,
          button: kind === 'mouseMoved' && !isHeld ? 'none' : button,
          clickCount: kind === 'mouseMoved' ? 0 : count,
        },
        session,
      );
    await send('mouseMoved');
    if (type !== 'move' && !isHeld) await send('mousePressed');
    if (!['move', 'down'].includes(type)) await send('mouseReleased');
  }

  /** Tells the browser where fingers touch the window now. */
  private touch(session: string, fingers: { x: number; y: number }[], isFirst = false): Promise<void> {
    const type = isFirst ? 'touchStart' : fingers.length > 0 ? 'touchMove' : 'touchEnd';
    const touchPoints = fingers.map((at, id) => ({ ...at, id }));
    return this.pipe.send('Input.dispatchTouchEvent', { type, touchPoints }, session);
  }

  /** Drags with a finger. Halfway, another one touches the window and moves, too. */
  async swipe(window: HostWindow, x: number, y: number, right: number, down: number): Promise<void> {
    const session = await (window as Window).shellSession();
    const on = (way: number): { x: number; y: number } => ({ x: x + right * way, y: y + down * way });
    await this.touch(session, [on(0)], true);
    for (const way of [0.2, 0.4, 0.6]) await this.touch(session, [on(way)]);
    await this.touch(session, [on(0.6), { x: x + 5, y }], true);
    for (const way of [0.7, 0.8, 0.9]) await this.touch(session, [on(way), { x: x + 100 * way, y }]);
    await this.touch(session, [on(1)]);
    await this.touch(session, []);
  }

  /** Spreads two fingers on a screen or on a touch pad. Returns how many times larger that has made the window. */
  async pinch(window: HostWindow, x: number, y: number, on: 'screen' | 'pad'): Promise<number> {
    const session = await (window as Window).shellSession();
    if (on === 'pad') {
      const spread = { x, y, scaleFactor: 2, gestureSourceType: 'mouse' } as const;
      await this.pipe.send('Input.synthesizePinchGesture', spread, session);
    } else {
      const around = (reach: number) => [x - reach, x + reach].map((at) => ({ x: at, y }));
      await this.touch(session, around(10), true);
      for (let reach = 20; reach <= 100; reach += 10) await this.touch(session, around(reach));
      await this.touch(session, []);
    }
    // The window has its new size in the second frame.
    const expression = `new Promise((done) =>
      requestAnimationFrame(() => requestAnimationFrame(() => done(visualViewport.scale))))`;
    const scale = { expression, returnByValue: true, awaitPromise: true };
    return Number((await this.pipe.send('Runtime.evaluate', scale, session)).result.value);
  }

  async type(page: Page, text: string): Promise<void> {
    await this.pipe.send('Input.insertText', { text }, page.session);
  }

  /** Keys held together, "Ctrl+Shift+I". */
  async press(page: Page, keys: string): Promise<void> {
    const names = keys.split('+');
    const modifiers = names.reduce((bits, name) => bits | (modifierBits[name] ?? 0), 0);
    const plain = names.filter((name) => !(name in modifierBits));
    const send = (type: 'rawKeyDown' | 'char' | 'keyUp', key: string): Promise<void> =>
      this.pipe.send(
        'Input.dispatchKeyEvent',
        {
          type,
          modifiers,
          key,
          code: codeOf(key),
          windowsVirtualKeyCode: virtualKeys[key] ?? key.toUpperCase().charCodeAt(0),
          // With the system's code Escape reaches the browser before the page, as a real key does, and ends the full
          // screen.
          ...(key === 'Escape' && { nativeVirtualKeyCode: virtualKeys[key] }),
          ...(type === 'char' && { text: key === 'Enter' ? '\r' : key }),
        },
        page.session,
      );
    for (const key of plain) {
      await send('rawKeyDown', key);
      if (!modifiers && (key.length === 1 || key === 'Enter')) await send('char', key);
    }
    for (const key of plain) await send('keyUp', key);
  }
}
