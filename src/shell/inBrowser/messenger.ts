// The client's side inside a page. It runs before the page's own scripts and keeps the browser's functions that it
// needs, since pages may replace any of them.
import { has, may, mayAnywhere } from '../rights';
import type { PageMessenger } from '../types';
import { watchDragRegions } from './dragRegions';
import { offerFieldMenu } from './fieldMenu';
import { hearFrameFailures } from './frameFailures';
import { watchKeys } from './keys';
import { apply, reader } from './kept';
import { openOnceAddressed } from './newWindows';
import { letSaveOwnFiles } from './ownFiles';
import { openPdfLinks } from './pdfLinks';
import { linkPlugins } from './plugins';
import { keepFromPrinting, printOncePerPress, tellPresses } from './printing';
import { keepFromConsole } from './quietConsole';
import { ANSWERS, BINDING, CALL_HEADER, EXEMPT_ANSWERS, FULL_SCREEN_EVENTS, PRINT, RECEIVER } from './protocol';
import { dropSecondHalves } from './secondHalf';
import { awaitSound } from './sound';
import { ownStanding } from './standing';
import type { FromPage, MessengerSettings, ToPage } from './protocol';
import { pack, unpack } from './wire';

export { listenForGood } from './listening';

type Listener = (...args: unknown[]) => void;

let toHost: (text: string) => void;

const { random } = Math;
const Call = XMLHttpRequest;
const open = Reflect.get(Call.prototype, 'open') as (...args: unknown[]) => void;
const setHeader = Reflect.get(Call.prototype, 'setRequestHeader');
const send = Reflect.get(Call.prototype, 'send') as () => void;
const textOf = reader(Call.prototype, 'responseText');

/** Stands still until the answer comes. Throws if the page's content policy forbids the address. */
function load(address: string, call?: string): string {
  const request = new Call();
  apply(open, request, ['GET', address, false]);
  if (call) apply(setHeader, request, [CALL_HEADER, call]);
  apply(send, request, []);
  return textOf(request);
}

/** The usual address is forbidden. It is not tried again, because the browser reports each attempt to the page. */
let isForbidden = false;

function fetchAnswer(id: string): string {
  if (!isForbidden) {
    try {
      return load(ANSWERS + id);
    } catch {
      // The client adds the address to policies that come with a page, but it cannot change those in the page's text.
    }
  }
  const answer = load(EXEMPT_ANSWERS, id);
  isForbidden = true;
  return answer;
}

function waitForAnswer(id: string): unknown {
  const [ok, value] = unpack(fetchAnswer(id)) as [boolean, unknown];
  if (!ok) throw value;
  return value;
}

/**
 * How many messages a page may still send once it is leaving. Pages send faster than the browser passes messages on,
 * and a page's last seconds could hold up all windows for a minute.
 */
const LAST_MESSAGES = 5000;
let messagesLeft = Infinity;

function tell(message: FromPage): void {
  if (messagesLeft-- > 0) toHost(pack(message));
}

function makeMessenger({ values, windowId, pageId }: MessengerSettings): PageMessenger {
  const listeners = new Map<string, Listener[]>();
  const waiting = new Map<number, { done: (value: unknown) => void; fail: (error: unknown) => void }>();
  const token = Array.from(crypto.getRandomValues(new Uint32Array(4)), (part) => part.toString(36)).join('');
  let lastId = 0;

  const receive = (text: string): void => {
    const message = unpack(text) as ToPage;
    if (message[0] === 'leaving') return void (messagesLeft = LAST_MESSAGES);
    if (message[0] === 'answer') {
      const [, id, ok, value] = message;
      const entry = waiting.get(id);
      waiting.delete(id);
      if (ok) entry?.done(value);
      else entry?.fail(value);
      return;
    }
    const [, channel, args] = message;
    // When a listener fails, the others still get the message. The error shows in the page's console.
    for (const listener of [...(listeners.get(channel) ?? [])]) {
      try {
        listener(...args);
      } catch (error) {
        reportError(error);
      }
    }
  };
  Object.defineProperty(globalThis, RECEIVER, { value: receive, enumerable: false });

  return Object.freeze({
    values,
    windowId,
    pageId,
    send: (channel: string, ...args: unknown[]) => tell(['send', channel, args]),
    invoke: (channel: string, ...args: unknown[]) =>
      new Promise<unknown>((done, fail) => {
        const id = ++lastId;
        tell(['invoke', id, channel, args]);
        waiting.set(id, { done, fail });
      }),
    callSync: (channel: string, ...args: unknown[]) => {
      const id = `${token}-${++lastId}`;
      tell(['sync', id, channel, args]);
      return waitForAnswer(id);
    },
    on: (channel: string, listener: Listener) => {
      listeners.set(channel, [...(listeners.get(channel) ?? []), listener]);
      return () => {
        const left = (listeners.get(channel) ?? []).slice();
        const index = left.indexOf(listener);
        if (index >= 0) left.splice(index, 1);
        listeners.set(channel, left);
      };
    },
  });
}

/** As an initial value the width is there before any element, and stays whatever the page does to its styles. */
function tellButtonsWidth(width: number): void {
  const initialValue = `${width}px`;
  const name = navigator.platform.startsWith('Mac') ? '--window-buttons-left' : '--window-buttons-width';
  CSS.registerProperty({ name, syntax: '<length>', inherits: true, initialValue });
}

function watchFullScreen(): void {
  const changed = (): void => tell([document.fullscreenElement ? 'entered-fullscreen' : 'left-fullscreen']);
  for (const name of FULL_SCREEN_EVENTS) addEventListener(name, changed, true);
}

/** The window's document does not notice that the person comes back while one of its pages has the focus. */
function watchFocus(): void {
  let isAway = false;
  // `hasFocus` stays true when the focus only moves to a frame inside the page.
  addEventListener('blur', () => (isAway = !document.hasFocus()));
  addEventListener('focus', () => {
    if (isAway) tell(['came-back']);
    isAway = false;
  });
}

/**
 * A stranger's page must not reach services of this machine. The window's document refuses the web sockets of such a
 * page and of its workers, but it does not see those of shared workers. So the page gets no shared workers; pages can
 * do without them, since some browsers have none.
 */
function keepFromSharedWorkers(): void {
  Reflect.deleteProperty(globalThis, 'SharedWorker');
}

const [YES, NO] = [true, false].map((isAllowed) => pack([true, isAllowed]));

/** Whether a stranger's page in a view may print now. Compares the answer as it is, since the page could unpack it. */
function mayPrint(): boolean {
  const id = `${random()}`;
  toHost(PRINT + id);
  const answer = fetchAnswer(id);
  if (answer !== YES && answer !== NO) throw new Error('no answer');
  return answer === YES;
}

/**
 * The browser's dialog for passkeys covers the whole window, however small the page is. So the page finds a browser that
 * has no passkeys.
 */
function keepFromPasskeys(): void {
  Reflect.deleteProperty(Navigator.prototype, 'credentials');
}

/** The client shows no dialogs of a stranger's frame. So the frame opens none, and its scripts go on. */
function keepFromAsking(): void {
  Object.assign(globalThis, { alert: () => undefined, confirm: () => false, prompt: () => null });
}

/**
 * Many pages begin with setting their domain, captchas among them. Here that has no effect, but in a sandbox it would
 * fail, and the rest of their script would not run.
 */
function letSetDomain(): void {
  Object.defineProperty(Document.prototype, 'domain', { set: () => undefined });
}

/** Returns null in a document that may not speak to the client. */
export function start(settings: MessengerSettings): PageMessenger | null {
  const scope = globalThis as unknown as Record<string, (text: string) => void>;
  toHost = scope[BINDING]!;
  delete scope[BINDING];
  const standing = ownStanding(settings);
  const { kind, isTop } = standing;
  if (!may(standing, 'shareWorkers')) keepFromSharedWorkers();
  if (!may(standing, 'print')) keepFromPrinting();
  else if (!mayAnywhere(standing, 'print')) printOncePerPress(mayPrint);
  if (toHost && !mayAnywhere(standing, 'print')) tellPresses(toHost);
  if (!may(standing, 'ask')) keepFromAsking();
  if (!may(standing, 'fillConsole')) keepFromConsole();
  if (!may(standing, 'showPasskeys')) keepFromPasskeys();
  if (!may(standing, 'leadPage')) letSetDomain();
  if (toHost && may(standing, 'playSound')) awaitSound(toHost);
  openPdfLinks(settings);
  // A document that a stranger has brought may speak as well, but all that it asks is refused.
  if (!toHost || !has(kind, 'call')) return null;
  watchKeys((keys) => tell(['keys', keys]));
  hearFrameFailures();
  openOnceAddressed();
  letSaveOwnFiles();
  offerFieldMenu((command) => tell(['edit', command]));
  if (settings.drag && isTop) watchDragRegions((regions) => tell(['drag', regions]));
  if (settings.buttonsWidth !== null && isTop) tellButtonsWidth(settings.buttonsWidth);
  if (isTop) watchFullScreen();
  if (isTop) watchFocus();
  addEventListener('focus', () => tell(['has-keys']));
  const client = makeMessenger(settings);
  linkPlugins(client);
  dropSecondHalves(client);
  return client;
}

/** Runs one bootstrap script. If it fails, the client is told, and the other scripts and the page still run. */
export function runScript(name: string, subFrames: boolean, script: () => void): void {
  if (!subFrames && window.top !== window) return;
  try {
    script();
  } catch (error) {
    console.error(error);
    tell(['script-error', name, error instanceof Error ? error : new Error(String(error))]);
  }
}
