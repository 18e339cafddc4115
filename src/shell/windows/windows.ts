import { isDeepStrictEqual } from 'node:util';
import type { Pipe } from '../browser/pipe';
import type { PageDocument } from '../documents';
import type { Page } from '../pages/page';
import { may } from '../rights';
import type { HostWindow, HostWindows, Rect, WindowOptions } from '../types';
import { border } from './geometry';
import { HangWatch } from './hangs';
import type { ShellDocument } from './shellDocument';
import { Window } from './window';
import type { WindowServices } from './window';

type DialogNotice = [
  'dialog',
  page: string,
  id: number,
  type: 'alert' | 'confirm' | 'prompt',
  text: string,
  given: string,
];

export interface PageQuestion {
  type: DialogNotice[3];
  message: string;
  /** The text that the field of a prompt has at first. */
  given?: string;
}

export interface PageAnswer {
  isAccepted: boolean;
  /** What the person has written into the field of a prompt. */
  text: string;
  /** The person wants no further questions of the page. */
  isLast: boolean;
}

/** The notices that a window's document sends. */
type ShellNotice =
  | ['resize', width: number, height: number]
  | ['focus']
  | ['visibility']
  | ['screen']
  | ['pinched']
  | DialogNotice
  | ['fullscreen', page: string]
  | ['unwanted-fullscreen', page: string];

export interface WindowsParts extends Omit<WindowServices, 'opened' | 'focused' | 'isFocused' | 'sought' | 'closed'> {
  pipe: Pipe;
  /** With `mayBeSilenced`, the person can also refuse all further questions. */
  askForPage(
    page: Page,
    asker: PageDocument | undefined,
    question: PageQuestion,
    mayBeSilenced: boolean,
  ): Promise<PageAnswer>;
  allClosed(): void;
}

/** A page that asks again so soon after an answer may go on for ever. */
const IN_A_ROW_MS = 10_000;

/** After this time a new window has its size. */
const SETTLED_MS = 1000;

export class Windows implements HostWindows {
  private readonly open = new Map<number, Window>();
  /** Windows by the session of their document. Another window may have had the same document before. */
  private readonly shells = new Map<string, Window>();
  private readonly services: WindowServices;
  private last: Window | null = null;
  /** On Linux the border is known, and some desktops take it away from time to time. */
  private isBorderKnown = process.platform === 'linux';
  private readonly hangs = new HangWatch(() => this.all());

  constructor(private readonly parts: WindowsParts) {
    this.services = {
      ...parts,
      opened: (window, document) => this.opened(window, document),
      focused: (window) => this.focus(window),
      isFocused: (window) => this.last === window,
      sought: () => this.bringBack(),
      closed: (window) => this.closed(window),
    };
    const { pipe } = parts;
    pipe.on('Runtime.bindingCalled', ({ name, payload }, session) => {
      const window = name === 'shellToHost' ? this.shells.get(session) : undefined;
      if (window) this.hear(window, JSON.parse(payload) as ShellNotice, session);
    });
    // The browser asks before it closes a window. While the window has pages the answer is no: the client closes it
    // itself, once the pages have ended. It also asks before it loads the document again, which nobody has wished: a page
    // can keep F5 from `noBrowser`.
    const reloaded = new Set<string>();
    pipe.on('Page.frameStartedNavigating', (_, session) => this.shells.has(session) && reloaded.add(session));
    pipe.on('Page.javascriptDialogOpening', ({ type }, session) => {
      const window = this.shells.get(session);
      if (!window || type !== 'beforeunload') return;
      const answer = (accept: boolean): void => pipe.tell('Page.handleJavaScriptDialog', { accept }, session);
      if (this.open.has(window.id)) answer(false);
      else void parts.frames.settled().then(() => answer(true));
      // Task bars can also close hidden windows, but the client still needs those.
      if (!reloaded.delete(session) && !window.isPutAway) window.close();
    });
  }

  create(options: WindowOptions = {}): Window {
    const window = new Window(this.services, options);
    this.open.set(window.id, window);
    for (const event of ['show', 'restore'] as const) window.on(event, () => this.hangs.begin());
    if (options.show !== false) this.last = window;
    return window;
  }

  expect = (address: string): void => this.parts.documents.expect(address);
  all = (): Window[] => [...this.open.values()];
  byId = (id: number): HostWindow | undefined => this.open.get(id);
  focused = (): Window | null => this.last;
  /** The window that the person sees in front. */
  front = (): Window | null =>
    this.last?.isVisible() ? this.last : (this.all().findLast((one) => one.isVisible()) ?? null);
  /** Where the person works. During a class that is only being opened, this is the hidden home window's place. */
  workplace = (): Rect | undefined => (this.front() ?? this.all().at(0))?.bounds();
  /** The displays have changed. */
  fit = (): void => this.all().forEach((window) => window.fit());
  pages = (): Page[] => this.all().flatMap((window) => window.allPages());
  pageById = (id: number): Page | undefined => this.pages().find((page) => page.id === id);

  private opened(window: Window, document: ShellDocument): void {
    const { session, lost } = document;
    const isFirst = !this.shells.has(session);
    this.shells.set(session, window);
    // The window may close meanwhile. Then the next one is measured.
    if (!this.isBorderKnown) setTimeout(() => void this.measureBorder(document).catch(() => {}), SETTLED_MS).unref();
    if (!isFirst) return;
    void lost.then(() => {
      this.shells.get(session)?.lost();
      this.shells.delete(session);
    });
  }

  private async measureBorder(document: ShellDocument): Promise<void> {
    const [outer, [width, height]] = await Promise.all([
      this.parts.desktop.boundsOf(document.window),
      document.call('size'),
    ]);
    // Large windows have no border, and minimised ones no size.
    if (this.isBorderKnown || !outer?.width || !outer.height || outer.windowState !== 'normal') return;
    this.isBorderKnown = true;
    const found = { width: outer.width - width, height: outer.height - height };
    if (isDeepStrictEqual(found, border)) return;
    Object.assign(border, found);
    for (const one of this.all()) if (!one.isMaximized() && !one.isFullScreen()) one.setBounds(one.bounds());
  }

  private closed(window: Window): void {
    this.open.delete(window.id);
    if (this.last === window) this.last = this.all().findLast((other) => other.isVisible()) ?? null;
    if (this.open.size === 0) this.parts.allClosed();
  }

  /** Task bars list hidden windows, too, and all look alike: whichever the person picks, the visible one comes up. */
  private bringBack(): void {
    const front = this.front();
    if (front?.isMinimized()) front.restore();
    front?.focus();
  }

  private focus(window: Window): void {
    if (this.last === window) return;
    const before = this.last;
    this.last = window;
    before?.emit('blur');
    window.emit('focus');
  }

  private hearDialog(window: Window, [, name, id, type, message, given]: DialogNotice): void {
    const page = window.pageNamed(name);
    const frameId = page?.asking.shift();
    const { documents } = this.parts.targets;
    const document = documents.ofFrame(frameId);
    const lose = (): void => window.shell('loseDialog', id);
    const stopWaiting = document && documents.onGone(document, lose);
    const answer = (isAccepted: boolean, text = ''): void => {
      stopWaiting?.();
      window.shell('answerDialog', id, isAccepted, text);
    };
    // The person would take a stranger's words for those of the client, which shows them in a box of its own.
    const isStrangers = page && frameId && (document ? !may(document, 'ask') : frameId !== page.targetId);
    // A stranger's document can only open a dialog before the messenger has run there. It stays open, because the
    // answer could come too late: the stranger may remove the frame at any time.
    if (isStrangers && !(document && documents.hasMessenger(document))) return lose();
    if (!page || page.isSilenced || isStrangers) return answer(false);
    page.isAsking = true;
    const isInARow = performance.now() - page.answeredAt < IN_A_ROW_MS;
    const question = { type, message, ...(type === 'prompt' && { given }) };
    void this.parts.askForPage(page, document, question, isInARow).then(({ isAccepted, text, isLast }) => {
      page.isAsking = false;
      page.answeredAt = performance.now();
      if (isLast) page.isSilenced = true;
      answer(isAccepted, text);
    });
  }

  private hear(window: Window, notice: ShellNotice, session: string): void {
    // The person may have brought up a window from the task bar that should stay hidden.
    if (notice[0] === 'visibility' || !window.isVisible()) window.look();
    if (window.isDestroyed()) return;
    switch (notice[0]) {
      case 'resize':
        return window.resized(notice[1], notice[2]);
      case 'screen':
        return window.screenChanged();
      case 'pinched':
        // Some pages have rules of their own for touches, which let two fingers enlarge the window.
        return this.parts.pipe.tell('Emulation.setPageScaleFactor', { pageScaleFactor: 1 }, session);
      case 'focus':
        return window.isVisible() ? this.focus(window) : undefined;
      case 'dialog':
        return this.hearDialog(window, notice);
      case 'fullscreen':
        return window.pageFullScreen.set(window.pageNamed(notice[1]));
      case 'unwanted-fullscreen':
        return void window
          .pageNamed(notice[1])
          ?.evaluate('document.exitFullscreen()')
          .catch(() => {});
    }
  }
}
