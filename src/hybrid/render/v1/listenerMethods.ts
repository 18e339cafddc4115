import type { PageMessenger } from '../../sharedIPC/messenger';
import { unfilteredReplies } from '../../sharedIPC/v1/methods';
import { hearWholePage } from '../wholePage';
import { getWindowFrameKey } from './callerId';

export type Callback = (payload: unknown) => void;
/** Callbacks by the reply's name, each as often as it was registered. */
type ListenerBody = Map<string, Callback[]>;

declare global {
  interface Window {
    /** Has the callbacks of a frame hear the replies of that name that bear the frame's key. */
    _BindToParent?: (frameKey: string, registry: ListenerBody, name: string, callback: Callback) => void;
  }
}

/**
 * The listeners of one frame. The client sends each reply to the frame that has asked, of whatever site it is, and
 * replies without an addressee to every frame of the page that listens.
 */
export class Listeners {
  private readonly ListenerBody: ListenerBody = new Map();
  /** By frame key; this frame's own among them. */
  private readonly registries = new Map<string, ListenerBody>();
  private readonly heard = new Set<string>();
  /** Fixed before the page's own scripts run, which may change its address. */
  private readonly frameKey = getWindowFrameKey();

  constructor(private readonly client: PageMessenger) {
    window._BindToParent = (frameKey, registry, name) => this.bind(frameKey, registry, name);
  }

  BindIpcToListener = (name: string, callback: Callback): void => {
    this.ListenerBody.set(name, [...(this.ListenerBody.get(name) ?? []), callback]);
    this.bind(this.frameKey, this.ListenerBody, name);
  };

  /** Takes one registration back. */
  UnBindIpcToLostener = (name: string, callback: Callback): void => {
    const left = [...(this.ListenerBody.get(name) ?? [])];
    const index = left.indexOf(callback);
    if (index >= 0) left.splice(index, 1);
    this.ListenerBody.set(name, left);
  };

  private bind(frameKey: string, registry: ListenerBody, name: string): void {
    this.registries.set(frameKey, registry);
    if (this.heard.has(name)) return;
    this.heard.add(name);
    this.client.on(name, (payload) => this.deliver(name, payload));
    if (unfilteredReplies.has(name)) hearWholePage(this.client);
  }

  private deliver(name: string, payload: unknown): void {
    for (const registry of this.receivers(name, payload)) {
      for (const callback of registry.get(name) ?? []) {
        try {
          callback(payload);
        } catch (error) {
          // The page's own fault, and no matter of its other listeners.
          reportError(error);
        }
      }
    }
  }

  private receivers(name: string, payload: unknown): Iterable<ListenerBody> {
    if (unfilteredReplies.has(name)) return this.registries.values();
    const { fromid } = (payload ?? {}) as { fromid?: number | string };
    if (fromid === undefined) return [];
    if (fromid === window.ele_winId) return [this.ListenerBody];
    const registry = this.registries.get(String(fromid));
    return registry ? [registry] : [];
  }
}
