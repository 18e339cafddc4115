// Plug-ins of the client. A page embeds an element of their type and exchanges messages with it.
import { define } from './registry';

const PLUGINS = {
  /** Files, downloads and folders. */
  download: 'kppfilemanager',
  /** Recorded lessons. */
  player: 'krecordplayer',
  /** Tests devices. */
  check: 'kdevicetestwrapper',
  log: 'kpplogger',
  /** Live lessons. */
  live: 'klivingplayer',
} as const;

export type PluginType = keyof typeof PLUGINS;

/** The element has no `postMessage` until its plug-in has loaded. */
export type PluginElement = HTMLEmbedElement & { postMessage?: (data: unknown) => void };

export interface PluginOptions {
  type: PluginType;
  /** Where the element goes. */
  el?: Element;
  width?: number | string;
  height?: number | string;
  handler?: (event: MessageEvent<string>) => void;
  mode?: string;
  tool?: string;
}

const mimeTypeOf = (type: PluginType): string => `application/x-ppapi-${PLUGINS[type]}`;

let current: PluginElement | undefined;

export function createNaClModule(options: PluginOptions): PluginElement {
  const { type, el = document.body, width = 0, height = 0, handler, mode = 'stream', tool = 'win' } = options;
  // A page has only one element for device tests.
  const present = type === 'check' && document.querySelector<PluginElement>(`[type="${mimeTypeOf(type)}"]`);
  if (present) return (current = present);
  const element: PluginElement = document.createElement('embed');
  const attributes = {
    name: 'nacl_module',
    id: `nacl_module${Date.now()}`,
    mode,
    width,
    height,
    src: `${tool}/${mode}.nmf`,
    type: tool === 'win' ? mimeTypeOf(type) : 'application/x-nacl',
  };
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, String(value));
  // As an inline element it would take up the height of a line of text.
  element.style.display = 'block';
  el.append(element);
  if (handler) element.addEventListener('message', (event) => handler(event as MessageEvent<string>), true);
  return (current = element);
}

/** Sets the height to 0 but keeps the element in the layout; otherwise it would get no more messages. */
export function hideModule(): void {
  if (current) current.height = '0';
}

export interface PluginAnswer {
  /** The name that the request gave for its answer. */
  callback?: string;
  parameters: Record<string, unknown>;
}

/** Returns undefined for a message that is not an answer. */
export function readAnswer(data: unknown): PluginAnswer | undefined {
  try {
    const { callback, parameters } = JSON.parse(String(data)) as Partial<PluginAnswer>;
    return callback === undefined && !parameters ? undefined : { callback, parameters: parameters ?? {} };
  } catch {
    return undefined;
  }
}

for (const library of ['win-common', 'win-client-player']) {
  define(`${library}:widget/common/ppapi-common/common`, () => ({ createNaClModule, hideModule }));
}
