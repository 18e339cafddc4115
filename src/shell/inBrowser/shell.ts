// The document of each window: it holds the window's page and the views above it as frames, each with a process of its
// own, and does what only this document can do for them. The client calls `shell` by name and hears `shellToHost`.
import { cutPicture } from './cutPicture';
import { askInWindow, findInBox } from './dialogBox';
import { pickInWindow } from './folderPicker';
import { keepBrowserOut } from './noBrowser';
import { isNearby } from '../session/nearby';
import { FULL_SCREEN_EVENTS, isEntitled } from './protocol';
import type { DragRegion } from './protocol';

interface FrameRequest extends Event {
  /** Who asks: a request for full screen names the origin, all others the address. */
  url?: string;
  origin: string;
  permission: string;
  request: { allow(): void; deny(): void };
}
interface FrameDialog extends Event {
  messageText: string;
  messageType: 'alert' | 'confirm' | 'prompt';
  dialog: { ok(text?: string): void; cancel(): void };
}
interface FramePopUp extends Event {
  targetUrl: string;
  window: { discard(): void };
}
interface FrameSocket extends Event {
  request: { url: string; headers: Headers };
  setRequestHeaders(headers: Headers): void;
}
interface ControlledFrame extends HTMLElement {
  partition: string;
  request: {
    createWebRequestInterceptor(options: { urlPatterns: string[]; blocking: boolean; includeHeaders: 'all' }): {
      addEventListener(name: 'beforesendheaders', listener: (event: FrameSocket) => void): void;
    };
  };
  src: string;
  reload(): void;
  setZoom(factor: number): void;
  addEventListener(name: 'permissionrequest', listener: (event: FrameRequest) => void): void;
  addEventListener(name: 'dialog', listener: (event: FrameDialog) => void): void;
  addEventListener(name: 'newwindow', listener: (event: FramePopUp) => void): void;
  addEventListener(name: string, listener: (event: Event) => void, options?: { once: boolean }): void;
}

export interface Place {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Whose page a frame holds. A frame that waits for its page gets another one. */
interface Owner {
  name: string;
  hosts: string[];
}

interface Entry {
  owner: Owner;
  box: HTMLElement;
  frame: ControlledFrame;
  strips: HTMLElement[];
  /** The browser has made the frame: its blank page has loaded. */
  made: Promise<void>;
  /** Its page ends: nobody is asked anything for it any more. */
  isLeaving?: true;
  /** How many pictures of it are being taken. */
  pictures: number;
}

const entries = new Map<string, Entry>();
/** Frames that the browser is making at this moment. */
const unmade = new Set<Promise<void>>();
const dialogs = new Map<number, { name: string; event: FrameDialog }>();
let lastDialog = 0;

const tell = (what: string, ...details: unknown[]): void =>
  (globalThis as unknown as { shellToHost(text: string): void }).shellToHost(JSON.stringify([what, ...details]));

const entry = (name: string): Entry => {
  const found = entries.get(name);
  if (!found) throw new Error(`no frame ${name}`);
  return found;
};

function place(box: HTMLElement, at: Place | null): void {
  Object.assign(
    box.style,
    at
      ? { left: `${at.x}px`, top: `${at.y}px`, width: `${at.width}px`, height: `${at.height}px` }
      : { left: '0', top: '0', width: '100%', height: '100%' },
  );
}

/** Keys belong to the window's page unless a view or a box has taken them. */
function focusPage(): void {
  const [ground] = entries.values();
  if (document.activeElement === document.body) ground?.frame.focus();
}

/** A hidden frame draws nothing, nor does a wholly clear one: for a picture it is there too faintly to change a pixel. */
function drawUnseen({ box, frame, pictures }: Entry): void {
  const isUnseen = pictures > 0 && box.style.visibility === 'hidden';
  frame.style.visibility = isUnseen ? 'visible' : '';
  frame.style.opacity = isUnseen ? '0.001' : '';
  frame.style.pointerEvents = isUnseen ? 'none' : '';
}

function isInSight(name: string): boolean {
  const found = entries.get(name);
  return found !== undefined && !found.isLeaving && found.box.style.visibility === 'visible' && !document.hidden;
}

/** The page that has been allowed into full screen last, until it is there: it may be called back on its way. */
let entering: { name: string; isCalledBack: boolean } | undefined;

/** Name of the frame whose page is in full screen, "" for none. */
const inFullScreen = (): string =>
  [...entries].find(([, { frame }]) => frame === document.fullscreenElement)?.[0] ?? '';

/**
 * The client's hook sees all requests but these. Services of this machine and its network are not for strangers, and the
 * school answers them as anybody, not as the pupil.
 */
function watchSockets({ request }: ControlledFrame, owner: Owner): void {
  const sockets = request.createWebRequestInterceptor({
    urlPatterns: ['ws://*/*', 'wss://*/*'],
    blocking: true,
    includeHeaders: 'all',
  });
  sockets.addEventListener('beforesendheaders', (event) => {
    const { url, headers } = event.request;
    const { hosts } = owner;
    const origin = headers.get('origin') ?? '';
    // Course-ware comes from this machine itself.
    if (isEntitled(origin, hosts) || isNearby(origin)) return;
    if (isNearby(url)) return event.preventDefault();
    if (!isEntitled(url.replace(/^ws/, 'http'), hosts)) return;
    headers.delete('cookie');
    event.setRequestHeaders(headers);
  });
}

function watch(frame: ControlledFrame, owner: Owner): void {
  frame.addEventListener('permissionrequest', (event) => {
    const { name, hosts } = owner;
    const isFitting = event.permission !== 'fullscreen' || isInSight(name);
    // A file that a page has made itself has an address of its own, which begins with "blob:".
    const { origin } = new URL(event.url ?? event.origin);
    if (!isFitting || !isEntitled(origin, hosts)) return event.request.deny();
    if (event.permission === 'fullscreen') entering = { name, isCalledBack: false };
    event.request.allow();
  });
  frame.addEventListener('newwindow', (event) => {
    event.window.discard();
    tell('popup', owner.name, event.targetUrl);
  });
  frame.addEventListener('dialog', (event) => {
    event.preventDefault();
    const { name } = owner;
    if (entries.get(name)?.isLeaving) return event.dialog.cancel();
    const id = ++lastDialog;
    dialogs.set(id, { name, event });
    tell('dialog', name, id, event.messageType, event.messageText);
  });
}

const shell = {
  /** A new frame, above all others, on a blank page that bears its name. */
  add(name: string, partition: string, at: Place | null, visible: boolean, hosts: string[], blank: string): void {
    const box = document.createElement('div');
    const frame = document.createElement('controlledframe') as ControlledFrame;
    Object.assign(box.style, { position: 'absolute', visibility: visible ? 'visible' : 'hidden' });
    box.style.zIndex = String(entries.size);
    place(box, at);
    Object.assign(frame.style, { position: 'absolute', width: '100%', height: '100%', border: '0' });
    frame.partition = partition;
    frame.setAttribute('allowtransparency', '');
    const owner = { name, hosts };
    watch(frame, owner);
    watchSockets(frame, owner);
    frame.src = `${blank}#${name}`;
    const made = new Promise<void>((done) => frame.addEventListener('loadstop', () => done()));
    unmade.add(made);
    void made.then(() => unmade.delete(made));
    entries.set(name, { owner, box, frame, strips: [], made, pictures: 0 });
    box.append(frame);
    document.body.append(box);
    focusPage();
  },
  /** Leads a frame that was made ahead to another blank page. Ends when that has loaded. */
  async lead(spare: string, blank: string): Promise<void> {
    const led = entry(spare);
    led.made = new Promise((done) => led.frame.addEventListener('loadstop', () => done(), { once: true }));
    led.frame.src = `${blank}#${spare}`;
    await led.made;
  },
  /** The frame that was made ahead becomes that of the window's page. */
  give(spare: string, name: string, hosts: string[]): void {
    const given = entry(spare);
    entries.delete(spare);
    entries.set(name, given);
    Object.assign(given.owner, { name, hosts });
    given.box.style.visibility = 'visible';
    focusPage();
  },
  /** Ends when the frame's blank page has loaded. */
  made: (name: string) => entries.get(name)?.made,
  /** The frame's page is about to end; one that waits for the answer to a question goes on. */
  leave(name: string): void {
    const leaving = entries.get(name);
    if (!leaving) return;
    leaving.isLeaving = true;
    shell.endFullScreen(name);
    for (const [id, dialog] of dialogs) if (dialog.name === name) shell.answerDialog(id, false, '');
  },
  /** The browser dies of a frame that goes while it is being made: such a one is out of sight until then. */
  remove(name: string): void {
    const gone = entries.get(name);
    if (!gone) return;
    entries.delete(name);
    gone.box.style.visibility = 'hidden';
    void gone.made.then(() => gone.box.remove());
  },
  /** Makes the document as new, once no frame is being made any more: until then the window must not close. */
  async clear(): Promise<void> {
    await Promise.all(unmade);
    entries.clear();
    dialogs.clear();
    // The ground stays: the next window shows this last picture for a moment, which would be a white one without it.
    document.body.replaceChildren();
    document.title = '';
  },
  letClicksThrough(name: string, on: boolean): void {
    const box = entries.get(name)?.box;
    if (box) box.style.pointerEvents = on ? 'none' : '';
  },
  place(name: string, at: Place | null): void {
    place(entry(name).box, at);
  },
  /** A page lays itself out before its window is in sight: it has the window's size then already. */
  hold(name: string, width: number, height: number): void {
    const held = entries.get(name);
    if (!held) return;
    place(held.box, { x: 0, y: 0, width, height });
    holding = { held, width, height };
    letFill();
  },
  /** The shown frames, the lowest first; all others are out of sight. */
  stack(names: string[]): void {
    for (const [name, { box }] of entries) {
      const level = names.indexOf(name);
      box.style.visibility = level < 0 ? 'hidden' : 'visible';
      if (level >= 0) box.style.zIndex = String(level);
      else shell.endFullScreen(name);
    }
    entries.forEach(drawUnseen);
  },
  /** Of any page when none is named. A page that has left by itself may be on its way into the next one. */
  endFullScreen(name?: string, hasLeft = false): void {
    const present = inFullScreen();
    // It may be on its way out already.
    if (present && (name ?? present) === present) {
      document.exitFullscreen().catch(() => {});
      // In a window that keeps its size, as a maximised one may, the browser does not tell the page.
      if (!hasLeft) tell('unwanted-fullscreen', present);
      // On a display the browser waits until the client has the window leave.
      tell('fullscreen', (told = ''));
    }
    if (entering && (name ?? entering.name) === entering.name) entering.isCalledBack = true;
  },
  /**
   * The page itself says so. If the window became large for the client while the page's last full screen was ending, the
   * browser never ends that one here, and this document hears of no change.
   */
  enteredFullScreen(name: string): void {
    if (entering?.name === name && entering.isCalledBack) return tell('unwanted-fullscreen', name);
    if (heard !== name || told === name || entering?.name !== name) return;
    isOwnWord = true;
    tell('fullscreen', (told = name));
  },
  /** A picture of the frame is being taken, or that has ended. */
  draw(name: string, begins: boolean): void {
    const drawn = entries.get(name);
    if (!drawn) return;
    drawn.pictures += begins ? 1 : -1;
    drawUnseen(drawn);
  },
  cut: cutPicture,
  /** Strips over the places where the page can be grabbed; what is not to be grabbed lies over them as a hole. */
  drag(name: string, regions: DragRegion[]): void {
    const target = entry(name);
    for (const strip of target.strips) strip.remove();
    target.strips = regions.map((region) => {
      const strip = document.createElement('div');
      strip.style.position = 'absolute';
      place(strip, region);
      strip.style.setProperty('app-region', region.drag ? 'drag' : 'no-drag');
      // The browser takes the grab by itself. A strip that took clicks would take those in its holes too.
      strip.style.pointerEvents = 'none';
      return strip;
    });
    target.box.append(...target.strips);
  },
  focus(name: string): void {
    const wanted = entries.get(name);
    if (!wanted || wanted.isLeaving) return;
    // This document does not learn of a click into a frame, and may take this one to have the keys still.
    wanted.frame.blur();
    wanted.frame.focus({ preventScroll: true });
  },
  reload: (name: string) => entry(name).frame.reload(),
  zoom: (name: string, factor: number) => entry(name).frame.setZoom(factor),
  answerDialog(id: number, accepted: boolean, text: string): void {
    const event = dialogs.get(id)?.event;
    dialogs.delete(id);
    if (accepted) event?.dialog.ok(text);
    else event?.dialog.cancel();
  },
  title(text: string): void {
    document.title = text;
  },
  ground(color: string): void {
    // Pages without a ground of their own are white.
    document.documentElement.style.background = '#fff';
    document.body.style.background = color;
  },
  size: (): [width: number, height: number] => [innerWidth, innerHeight],
  /** Outer size and place of a minimised window. The browser lets nobody else set them. */
  lay({ width, height }: Pick<Place, 'width' | 'height'>, at?: Pick<Place, 'x' | 'y'>): void {
    if (!document.hidden) return;
    if (at) moveTo(at.x, at.y);
    resizeTo(width, height);
  },
  ask: askInWindow,
  pick: pickInWindow,
  find: findInBox,
};

/** A page that has not its window's size, but the one that is to come. */
let holding: { held: Entry; width: number; height: number } | undefined;

/** The desktop takes some steps to bring a window to its size, and may give it another one in the end. */
const SIZED_WITHIN_MS = 1000;

function letFill(isLate = false): void {
  if (!holding || document.hidden) return;
  const { held, width, height } = holding;
  if (!isLate && (innerWidth < width || innerHeight < height)) return void setTimeout(letFill, SIZED_WITHIN_MS, true);
  holding = undefined;
  place(held.box, null);
}

/** The page that the client knows to be in full screen. */
let told = '';
/** The page that this document has seen in full screen last; "" once it has seen the end. */
let heard = '';
/** The page itself has told that it is in full screen; it tells the end, too. */
let isOwnWord = false;

function fullScreenChanged(): void {
  const name = inFullScreen();
  const before = heard;
  heard = name;
  const isCalledBack = name !== '' && entering?.isCalledBack;
  // A page may have left again before its beginning is heard of. The window has lost its state all the same. The late end of
  // an earlier full screen is something else: the page may be on its way into the next one.
  if (!name && !before && entering) tell('fullscreen', entering.name);
  if (name || !before) entering = undefined;
  if (name || !isOwnWord) tell('fullscreen', name);
  told = name;
  isOwnWord = false;
  if (isCalledBack) shell.endFullScreen();
}

export type Shell = typeof shell;

Object.assign(globalThis, { shell });
keepBrowserOut();
// In full screen the browser would take this key for itself.
void (navigator as { keyboard?: { lock(keys: string[]): Promise<void> } }).keyboard?.lock(['Escape']);
addEventListener('resize', () => {
  letFill();
  tell('resize', innerWidth, innerHeight);
});
addEventListener('focus', () => {
  focusPage();
  tell('focus');
});
addEventListener('blur', () => tell('blur'));
document.addEventListener('visibilitychange', () => {
  letFill();
  tell('visibility');
});
for (const name of FULL_SCREEN_EVENTS) document.addEventListener(name, fullScreenChanged);
// Every way of closing the window asks here first; the client answers.
addEventListener('beforeunload', (event) => event.preventDefault());
