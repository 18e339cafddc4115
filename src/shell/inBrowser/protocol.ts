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

export type FromPage =
  | ['send', channel: string, args: unknown[]]
  | ['invoke', id: number, channel: string, args: unknown[]]
  | ['sync', id: string, channel: string, args: unknown[]]
  | ['script-error', script: string, error: Error]
  | ['drag', regions: DragRegion[]]
  | ['left-fullscreen']
  | ['came-back']
  | ['has-keys']
  | ['keys', keys: string];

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
  /** Hosts whose documents may speak to the client, "*.school.test" for all names below one. */
  hosts: string[];
  values: Record<string, unknown>;
  windowId: number;
  pageId: number;
  /** Whether the page's drag regions move its window. */
  drag: boolean;
  /** What a window's own page must keep free at its top right; null in a view. */
  buttonsWidth: number | null;
}

/** Whether a document of this origin may speak to the client. */
export function isEntitled(origin: string, hosts: readonly string[]): boolean {
  let host: string;
  try {
    host = new URL(origin).hostname;
  } catch {
    return false;
  }
  return (
    host !== '' &&
    hosts.some((entry) => (entry.startsWith('*.') ? host.endsWith(entry.slice(1)) : host === entry.toLowerCase()))
  );
}

/** An empty page on the origin of the local ones. A frame that begins there keeps its process for a local page. */
export const LOCAL_BLANK = `https://${LOCAL_HOST}/blank`;

/** The name of the frame that begins on this address; nothing for any other address. */
export function nameOfBlank(url: string): string | undefined {
  const [address, name] = url.split('#');
  return (address === 'about:blank' || address === LOCAL_BLANK) && name?.startsWith('page-') ? name : undefined;
}
