// What a page and the client say to each other. The page's side is the bootstrap script's messenger.

/** Global function of a page that reaches the client; the messenger takes it away before the page's scripts run. */
export const BINDING = 'clientToHost';
/** Global function of a page through which the client reaches the messenger. */
export const RECEIVER = '__fromHost';

/** Channel of the elements that stand for plug-ins. */
export const PLUGINS = 'host:plugins';

/** Host of the client's own pages; never a real one. */
export const LOCAL_HOST = 'client.invalid';
/** Below it a page that stands still picks up the answer it waits for. */
export const ANSWERS = `https://${LOCAL_HOST}/.answer/`;

/** The older call for the full screen has its own event; the frames of a window's document use it too. */
export const FULL_SCREEN_EVENTS = ['fullscreenchange', 'webkitfullscreenchange'];

/** What the menu of a text field does, as the browser calls it, and what a person reads there. */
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

export interface MessengerSettings {
  /** Whose documents may speak to the client, as `isEntitled` takes them. */
  hosts: string[];
  values: Record<string, unknown>;
  windowId: number;
  pageId: number;
  /** Whether the page's drag regions move its window. */
  drag: boolean;
  /** What a window's own page must keep free at its top right; null in a view. */
  buttonsWidth: number | null;
}

const PLAIN = 'http://';

const isNamed = (host: string, entry: string): boolean =>
  entry.startsWith('*.') ? host.endsWith(entry.slice(1)) : host === entry;

/**
 * Whether the origin of an address is among those listed. An entry is a host in small letters, "school.test" or
 * "*.school.test" for all names below it, and counts over https, at every port. Whoever shares the pupil's network can
 * answer for a plain http address: such an origin counts only where an entry names just it, "http://localhost:3000".
 */
export function isEntitled(address: string, hosts: readonly string[]): boolean {
  if (!URL.canParse(address)) return false;
  const { protocol, host, hostname } = new URL(address);
  if (protocol === 'https:') return hosts.some((entry) => isNamed(hostname, entry));
  if (protocol !== 'http:') return false;
  return hosts.some((entry) => entry.startsWith(PLAIN) && isNamed(host, entry.slice(PLAIN.length)));
}

/** On any origin, an empty page of the client's. A frame that begins there keeps its process for other pages of that origin. */
const BLANK = '/.client-blank';

export const isOwnBlank = (url: string): boolean => /^https:\/\/[^/?#]+\/[^/?#]+$/.test(url) && url.endsWith(BLANK);

/** Where a frame begins whose first page will be at this address. */
export const blankFor = (address: string): string =>
  address.startsWith('https:') && URL.canParse(address) ? new URL(BLANK, address).href : 'about:blank';

export const LOCAL_BLANK = `https://${LOCAL_HOST}${BLANK}`;

/** The name of the frame that begins on this address; nothing for any other address. */
export function nameOfBlank(url: string): string | undefined {
  const [address, name] = url.split('#');
  return (address === 'about:blank' || isOwnBlank(address)) && name?.startsWith('page-') ? name : undefined;
}
