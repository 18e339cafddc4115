// Runs in the document of each window. This document holds the window's page and the views above it as frames, each
// with a process of its own, and does what only it can do for them. The client calls the functions of `shell` by name,
// and hears from here through `shellToHost`.
import { type FrameAnswer, admitClient, keepInFrame } from './contentPolicy';
import { cutPicture } from './cutPicture';
import { askInWindow, findInBox } from './dialogBox';
import { pickInWindow } from './folderPicker';
import { FullScreen } from './fullScreen';
import { keepBrowserOut } from './noBrowser';
import { type Hosts, has, isOfSchool, kindOf, may, mayReach } from '../rights';
import { type DragRegion, OWN_PAGES } from './protocol';

/** The screen tells that it has changed, which the types do not know. */
declare const screen: Screen & EventTarget;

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
  /** The text that the field of a prompt has at first. */
  defaultPromptText: string;
  dialog: { ok(text?: string): void; cancel(): void };
}
interface FramePopUp extends Event {
  window: { discard(): void };
}
interface FrameSocket extends Event {
  frameType: 'outermost-frame' | 'sub-frame' | 'fenced-frame';
  request: { url: string; headers: Headers };
  setRequestHeaders(headers: Headers): void;
}
interface ControlledFrame extends HTMLElement {
  partition: string;
  request: {
    createWebRequestInterceptor(options: {
      urlPatterns: string[];
      resourceTypes?: string[];
      blocking: boolean;
      includeHeaders: 'all' | 'cors';
    }): {
      addEventListener(name: 'beforesendheaders', listener: (event: FrameSocket) => void): void;
      addEventListener(name: 'headersreceived', listener: (event: FrameAnswer) => void): void;
    };
  };
  src: string;
  reload(): void;
  setZoom(factor: number): void;
  setAudioMuted(mute: boolean): void;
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

/** The page that a frame holds. A frame that was made ahead gets its page later. */
interface Owner extends Hosts {
  name: string;
  /** The origin of the page's document, if a stranger has brought it. */
  broughtPage: string;
  /** Origins of the school's documents that strangers have brought into the page's frames. */
  broughtFrames: Set<string>;
}

interface Entry {
  owner: Owner;
  box: HTMLElement;
  frame: ControlledFrame;
  strips: HTMLElement[];
  /** Resolves when the browser has made the frame, that is, when its blank page has loaded. */
  made: Promise<void>;
  /** The frame's page is ending: its dialogs are cancelled, and it gets neither the focus nor full screen. */
  isLeaving?: true;
  /** How many pictures of the frame are being taken now. */
  pictures: number;
}

const entries = new Map<string, Entry>();
/** Frames that the browser is making at this moment. */
const unmade = new Set<Promise<void>>();
/**
 * The browser must complete each frame that it has begun, even if the window has closed. If it got hundreds at once, the
 * next window would wait for all of them.
 */
const MOST_UNMADE = 10;
/** Frames that the browser does not know yet. They can still be dropped. */
const unbegun = new Map<Entry, { begin: () => Promise<void>; done: () => void }>();
const dialogs = new Map<number, { name: string; event: FrameDialog }>();
let lastDialog = 0;
/** Dialogs that get no answer. They are kept, since the browser answers a dialog that nobody holds any more. */
const lostDialogs: FrameDialog[] = [];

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

/** Gives the window's page the keyboard, unless a view or a dialog box has it. */
function focusPage(): void {
  const [ground] = entries.values();
  if (document.activeElement === document.body) ground?.frame.focus();
}

/** Hidden and wholly transparent frames draw nothing. For a picture they are shown too faintly to change a pixel. */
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

const fullScreen = new FullScreen(
  (element) => [...entries].find(([, { frame }]) => frame === element)?.[0] ?? '',
  tell,
);

/**
 * The client's request hook does not see web sockets, so they are checked here. Strangers' pages reach no services of
 * this machine or of its network. Their sockets to the school carry no cookies: the school must not take them for the
 * pupil.
 */
function watchSockets({ request }: ControlledFrame, owner: Owner): void {
  const sockets = request.createWebRequestInterceptor({
    urlPatterns: ['ws://*/*', 'wss://*/*'],
    blocking: true,
    includeHeaders: 'all',
  });
  sockets.addEventListener('beforesendheaders', (event) => {
    const { url, headers } = event.request;
    const origin = headers.get('origin') ?? '';
    const isTop = event.frameType === 'outermost-frame';
    const isBrought = isTop ? owner.broughtPage === origin : owner.broughtFrames.has(origin);
    const standing = { kind: kindOf(origin, owner), isTop, isBrought, isSandboxed: false };
    const asked = url.replace(/^ws/, 'http');
    if (!mayReach(asked, origin, may(standing, 'reachNearby'))) return event.preventDefault();
    if (may(standing, 'connectAsPupil') || !isOfSchool(kindOf(asked, owner))) return;
    headers.delete('cookie');
    event.setRequestHeaders(headers);
  });
}

/** Only here can a policy be changed without holding up the document until its last byte has come. */
function watchPolicies(frame: ControlledFrame, owner: Owner): void {
  const documents = frame.request.createWebRequestInterceptor({
    urlPatterns: ['http://*/*', 'https://*/*'],
    // An "object" or "embed" element holds a document like a frame.
    resourceTypes: ['main-frame', 'sub-frame', 'object'],
    blocking: true,
    // With "all", this would come before `session/answers.ts` can make the headers readable.
    includeHeaders: 'cors',
  });
  documents.addEventListener('headersreceived', (event) => {
    const kind = kindOf(event.request.url, owner);
    if (has(kind, 'call')) admitClient(event);
    // A stranger's page in a view is led by its frames as in every browser.
    const isStrangers = /^https?:/.test(frame.src) && !has(kindOf(frame.src, owner), 'fillWindow');
    if (event.frameType === 'sub-frame' && !isStrangers && !has(kind, 'beFree')) keepInFrame(event, kind);
  });
  // Local and blank pages need no change, and should not wait for this document. They come from the client, and whoever
  // wants all headers hears only of answers from servers. For the same addresses, the interceptor above then hears no more.
  const own = frame.request.createWebRequestInterceptor({
    urlPatterns: OWN_PAGES,
    resourceTypes: ['main-frame'],
    blocking: true,
    includeHeaders: 'all',
  });
  own.addEventListener('headersreceived', () => {});
}

function watch(frame: ControlledFrame, owner: Owner): void {
  frame.addEventListener('permissionrequest', (event) => {
    const { name } = owner;
    const isFitting = event.permission !== 'fullscreen' || isInSight(name);
    // The address of a file that a page has made itself begins with "blob:" and contains the page's origin.
    const { origin } = new URL(event.url ?? event.origin);
    const right = event.permission === 'download' ? 'saveFiles' : 'useDevices';
    if (!isFitting || !has(kindOf(origin, owner), right)) return event.request.deny();
    if (event.permission === 'fullscreen') {
      // This document notices no clicks into frames. If it believed that another frame has the focus, it would take the
      // focus away from outside the full screen, and the page would lose the keyboard.
      frame.focus({ preventScroll: true });
      fullScreen.begin(name);
    }
    event.request.allow();
  });
  frame.addEventListener('newwindow', (event) => event.window.discard());
  frame.addEventListener('dialog', (event) => {
    event.preventDefault();
    const { name } = owner;
    if (entries.get(name)?.isLeaving) return event.dialog.cancel();
    const id = ++lastDialog;
    dialogs.set(id, { name, event });
    tell('dialog', name, id, event.messageType, event.messageText, event.defaultPromptText);
  });
}

function beginFrames(): void {
  for (const [entry, { begin, done }] of unbegun) {
    if (unmade.size >= MOST_UNMADE) return;
    unbegun.delete(entry);
    const made = begin();
    unmade.add(made);
    void made.then(() => {
      unmade.delete(made);
      done();
      beginFrames();
    });
  }
}

/** Returns whether the browser has never heard of the frame. */
function dropUnbegun(entry: Entry): boolean {
  unbegun.get(entry)?.done();
  return unbegun.delete(entry);
}

/** Resolves when the frame's page has loaded, or its process has ended. */
const whenLoaded = (frame: ControlledFrame): Promise<void> =>
  new Promise((done) => {
    for (const event of ['loadstop', 'exit']) frame.addEventListener(event, () => done(), { once: true });
  });

/** After this time, a page that has entered full screen keeps the lock of the Escape key. */
const LOCK_LOST_MS = 300;

const shell = {
  /**
   * Adds a frame above all others. It begins on a blank page, whose address ends with the frame's name. Resolves when
   * that page has loaded: before, its end could be taken for the end of the next page's load.
   */
  add(name: string, partition: string, at: Place | null, visible: boolean, hosts: Hosts, blank: string): Promise<void> {
    const box = document.createElement('div');
    const frame = document.createElement('controlledframe') as ControlledFrame;
    Object.assign(box.style, { position: 'absolute', visibility: visible ? 'visible' : 'hidden' });
    box.style.zIndex = String(entries.size);
    place(box, at);
    Object.assign(frame.style, { position: 'absolute', width: '100%', height: '100%', border: '0' });
    frame.partition = partition;
    frame.setAttribute('allowtransparency', '');
    const owner: Owner = { name, ...hosts, broughtPage: '', broughtFrames: new Set() };
    watch(frame, owner);
    watchSockets(frame, owner);
    watchPolicies(frame, owner);
    frame.src = `${blank}#${name}`;
    let done = (): void => {};
    const made = new Promise<void>((resolve) => (done = resolve));
    const added: Entry = { owner, box, frame, strips: [], made, pictures: 0 };
    entries.set(name, added);
    document.body.append(box);
    const begin = (): Promise<void> => {
      box.prepend(frame);
      return whenLoaded(frame);
    };
    unbegun.set(added, { begin, done });
    beginFrames();
    focusPage();
    return made;
  },
  /** Takes a frame that was made ahead to another blank page. Resolves when that page has loaded. */
  async lead(spare: string, blank: string): Promise<void> {
    const led = entry(spare);
    led.made = whenLoaded(led.frame);
    led.frame.src = `${blank}#${spare}`;
    await led.made;
  },
  /** Gives a frame that was made ahead to a page. */
  give(spare: string, name: string, at: Place | null, visible: boolean, hosts: Hosts): void {
    const given = entry(spare);
    entries.delete(spare);
    entries.set(name, given);
    Object.assign(given.owner, { name, ...hosts });
    place(given.box, at);
    given.box.style.visibility = visible ? 'visible' : 'hidden';
    focusPage();
  },
  /** A stranger leads the page, or one of its frames, to a document of this origin. For "", the school leads the page. */
  brings(name: string, origin: string, isTop: boolean): void {
    const owner = entries.get(name)?.owner;
    if (isTop && owner) owner.broughtPage = origin;
    else owner?.broughtFrames.add(origin);
  },
  /** The frame's page is about to end. A dialog for which it waits is cancelled, so that the page can go on. */
  leave(name: string): void {
    const leaving = entries.get(name);
    if (!leaving) return;
    leaving.isLeaving = true;
    // It may run for some seconds more to save something, but nobody sees it any more.
    leaving.frame.setAudioMuted(true);
    fullScreen.end(name);
    for (const [id, dialog] of dialogs) if (dialog.name === name) shell.answerDialog(id, false, '');
  },
  /** The browser crashes if a frame is removed while it is being made, so until then it is only hidden. */
  remove(name: string): void {
    const gone = entries.get(name);
    if (!gone) return;
    entries.delete(name);
    gone.box.style.visibility = 'hidden';
    if (dropUnbegun(gone)) return gone.box.remove();
    void gone.made.then(() => gone.box.remove());
  },
  /** Empties the document once no frame is being made any more; until then the window must not close. */
  async clear(): Promise<void> {
    for (const entry of unbegun.keys()) dropUnbegun(entry);
    await Promise.all(unmade);
    holding = undefined;
    entries.clear();
    dialogs.clear();
    // The background colour stays: the next window shows the last picture for a moment, which would be white.
    document.body.replaceChildren();
    document.title = '';
  },
  letClicksThrough(name: string, on: boolean): void {
    const box = entries.get(name)?.box;
    if (box) box.style.pointerEvents = on ? 'none' : '';
  },
  /** Returns the window's size, to which the place belongs. */
  place(name: string, at: Place | null): [width: number, height: number] {
    place(entry(name).box, at);
    return shell.size();
  },
  /** Gives the page of a hidden window its later size, so that it is laid out before it is seen. */
  hold(name: string, width: number, height: number): void {
    const held = entries.get(name);
    if (!held) return;
    place(held.box, { x: 0, y: 0, width, height });
    holding = { held, width, height };
    letFill();
  },
  /** Shows these frames, the lowest first, and hides all others. */
  stack(names: string[]): void {
    for (const [name, { box }] of entries) {
      const level = names.indexOf(name);
      box.style.visibility = level < 0 ? 'hidden' : 'visible';
      if (level >= 0) box.style.zIndex = String(level);
      else fullScreen.end(name);
    }
    entries.forEach(drawUnseen);
  },
  endFullScreen: (name?: string, hasLeft?: boolean) => fullScreen.end(name, hasLeft),
  enteredFullScreen(name: string): void {
    fullScreen.entered(name);
    // In one of twenty times the browser loses the lock soon after this, without a notice, and nobody gets the key.
    setTimeout(takeEscape, LOCK_LOST_MS);
  },
  /** Called when a picture of the frame is about to be taken, and when that has ended. */
  draw(name: string, begins: boolean): void {
    const drawn = entries.get(name);
    if (!drawn) return;
    drawn.pictures += begins ? 1 : -1;
    drawUnseen(drawn);
  },
  cut: cutPicture,
  /** Lays strips over the places by which the page moves the window. Strips above those work as holes in them. */
  drag(name: string, regions: DragRegion[]): void {
    const target = entry(name);
    for (const strip of target.strips) strip.remove();
    target.strips = regions.map((region) => {
      const strip = document.createElement('div');
      strip.style.position = 'absolute';
      place(strip, region);
      strip.style.setProperty('app-region', region.drag ? 'drag' : 'no-drag');
      // The browser needs no clicks on the strip. A strip that took them would also take those in its holes.
      strip.style.pointerEvents = 'none';
      return strip;
    });
    target.box.append(...target.strips);
  },
  focus(name: string): void {
    const wanted = entries.get(name);
    if (!wanted || wanted.isLeaving) return;
    // This document notices no clicks into frames, and may believe that this one still has the focus.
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
  /** The browser crashes if it gets an answer for a frame that has gone. So this dialog is never answered. */
  loseDialog(id: number): void {
    const lost = dialogs.get(id);
    if (lost) lostDialogs.push(lost.event);
    dialogs.delete(id);
  },
  title(text: string): void {
    document.title = text;
  },
  ground(color: string): void {
    // Pages that set no background colour are white.
    document.documentElement.style.background = '#fff';
    document.body.style.background = color;
  },
  shade(part: number): void {
    document.documentElement.style.setProperty('--shade', String(part));
  },
  /** The size of the window's page. */
  size: (): [width: number, height: number] => (holding ? [holding.width, holding.height] : [innerWidth, innerHeight]),
  /** Sets outer size and place of a minimised window, which the browser allows only to the window's own document. */
  lay({ width, height }: Pick<Place, 'width' | 'height'>, at?: Pick<Place, 'x' | 'y'>): void {
    if (!document.hidden) return;
    if (at) moveTo(at.x, at.y);
    resizeTo(width, height);
  },
  ask: askInWindow,
  pick: pickInWindow,
  find: findInBox,
};

/** The page that already has the size which its window is going to get. */
let holding: { held: Entry; width: number; height: number } | undefined;

/** The desktop changes a window's size in several steps, and may end at another size than expected. */
const SIZED_WITHIN_MS = 1000;
let lateFill: ReturnType<typeof setTimeout> | undefined;

function letFill(isLate = false): void {
  clearTimeout(lateFill);
  if (!holding || document.hidden) return;
  const { held, width, height } = holding;
  if (!isLate && (innerWidth !== width || innerHeight !== height)) {
    lateFill = setTimeout(letFill, SIZED_WITHIN_MS, true);
    return;
  }
  holding = undefined;
  place(held.box, null);
  tell('resize', ...shell.size());
}

export type Shell = typeof shell;

/** Otherwise the browser would handle Escape itself while it is in full screen. */
function takeEscape(): void {
  const { keyboard } = navigator as { keyboard?: { lock(keys: string[]): Promise<void>; unlock(): void } };
  // A lock that the browser believes to have would not be renewed.
  keyboard?.unlock();
  void keyboard?.lock(['Escape']);
}

Object.assign(globalThis, { shell });
keepBrowserOut();
takeEscape();
addEventListener('resize', () => {
  // The client lays views out by the size that the page has, and so hears of no size on the way either.
  if (holding) letFill();
  else tell('resize', ...shell.size());
});
screen.addEventListener('change', () => tell('screen'));
visualViewport!.addEventListener('resize', () => visualViewport!.scale !== 1 && tell('pinched'));
addEventListener('focus', () => {
  focusPage();
  tell('focus');
});
addEventListener('blur', () => tell('blur'));
document.addEventListener('visibilitychange', () => {
  letFill();
  tell('visibility');
});
fullScreen.listen();
// The browser asks here before it closes the window, whoever wants it closed. The client answers.
addEventListener('beforeunload', (event) => event.preventDefault());
