// The messages between a page and the client. The page's side is messenger.ts.
import { LOCAL_HOST } from '../addresses/hosts';
import type { Hosts } from '../rights';

/** Global function through which a page reaches the client. The messenger removes it before the page's scripts run. */
export const BINDING = 'clientToHost';
/** Global function of a page through which the client reaches the messenger. */
export const RECEIVER = '__fromHost';

/** Channel for `embed` elements and their plug-ins. */
export const PLUGINS = 'host:plugins';

/** Channels for presses of the mouse or a finger. Both get the place on the screen and the time. */
export const PRESSED = 'host:pressed';
export const IS_SECOND_HALF = 'host:is-second-half';
/** The two halves of a double click are not further apart. */
export const DOUBLE_CLICK_MS = 500;

/** Beginning of the addresses at which a page gets the answer to a synchronous call. */
export const ANSWERS = `https://${LOCAL_HOST}/.answer/`;
/**
 * Where a page gets such an answer if its content policy forbids the address above. Policies do not hold for extensions
 * of the browser. No extension has this address, so nobody else answers there. The browser cuts off any path behind it,
 * so the id of the call is in a header.
 */
export const EXEMPT_ANSWERS = 'chrome-extension://invalid/';
export const CALL_HEADER = 'x-client-call';

/** Beginning of the message by which a frame asks to play sound. The id of the answer follows. */
export const SOUND = 'sound ';

/** The message by which a document tells of a press, and the beginning of the one by which it asks whether to print. */
export const PRESS = 'press';
export const PRINT = 'print ';

/** Global function of a page that uses up the click which the client gives it. */
export const USE_UP_CLICK = '__useUpClick';

/** Beginning of the addresses that the browser loads in place of a "mailto:" address, which follows as a whole. */
export const MAIL = `https://${LOCAL_HOST}/.mail/`;

/** The older function for full screen has an event of its own, which frames in a window's document cause as well. */
export const FULL_SCREEN_EVENTS = ['fullscreenchange', 'webkitfullscreenchange'];

/** The commands in the menu of a text field: the browser's name for each, and the text that a person reads. */
export const EDIT_COMMANDS = { cut: '剪切', copy: '复制', paste: '粘贴', selectAll: '全选' };
export type EditCommand = keyof typeof EDIT_COMMANDS;

export type FromPage =
  | ['send', channel: string, args: unknown[]]
  | ['invoke', id: number, channel: string, args: unknown[]]
  | ['sync', id: string, channel: string, args: unknown[]]
  | ['script-error', script: string, error: Error]
  | ['drag', regions: DragRegion[]]
  | ['entered-fullscreen']
  | ['left-fullscreen']
  | ['came-back']
  | ['has-keys']
  | ['keys', keys: string]
  | ['edit', command: EditCommand];

export type ToPage =
  ['message', channel: string, args: unknown[]] | ['answer', id: number, ok: boolean, value: unknown] | ['leaving'];

export interface DragRegion {
  x: number;
  y: number;
  width: number;
  height: number;
  drag: boolean;
}

export interface MessengerSettings extends Hosts {
  values: Record<string, unknown>;
  windowId: number;
  pageId: number;
  /** Whether the page's drag regions move its window. */
  drag: boolean;
  /** Pixels that a window's own page must keep free at its top right, on a Mac at its top left; null in a view. */
  buttonsWidth: number | null;
}

/** An empty page, on every origin. A frame that begins there keeps its process for other pages of that origin. */
const BLANK = '/.client-blank';

export const isOwnBlank = (url: string): boolean => /^https:\/\/[^/?#]+\/[^/?#]+$/.test(url) && url.endsWith(BLANK);

/** Returns the blank page for a frame whose first real page will be at this address. */
export const blankFor = (address: string): string =>
  address.startsWith('https:') && URL.canParse(address) ? new URL(BLANK, address).href : 'about:blank';

export const LOCAL_BLANK = `https://${LOCAL_HOST}${BLANK}`;

/** Patterns of the addresses at which a page finds only what the client answers: local pages and the blank ones. */
export const OWN_PAGES = [`https://${LOCAL_HOST}/*`, `https://*${BLANK}`];

/** Returns the name of the frame that begins at this address, or undefined for any other address. */
export function nameOfBlank(url: string): string | undefined {
  const [address, name] = url.split('#');
  return (address === 'about:blank' || isOwnBlank(address)) && name?.startsWith('page-') ? name : undefined;
}
