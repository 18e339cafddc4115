import type { PageMessenger } from '../../sharedIPC/messenger';
import { unfilteredReplies } from '../../sharedIPC/v1/methods';
import { hearWholePage } from '../wholePage';
import { getWindowFrameKey } from './callerId';

export type Callback = (payload: unknown) => void;
/** The callbacks by reply name. A callback that was registered twice is listed twice. */
type ListenerBody = Map<string, Callback[]>;

declare global {
  interface Window {
    /** Registers a frame's callbacks for the replies of that name that carry the frame's key. */
    _BindToParent?: (frameKey: string, registry: ListenerBody, name: string, callback: Callback) => void;
  }
}

/**
 * The listeners of one frame. The client sends each reply to the frame that has asked, whatever its site. Replies
 * without an addressee go to every frame of the page that listens.
 */
export class Listeners {
  private readonly ListenerBody: ListenerBody = new Map();
  /** The registries by frame key, including this frame's own. */
  private readonly registries = new Map<string, ListenerBody>();
  private readonly heard = new Set<string>();
  /** Read before the page's own scripts run, since they may change the address. */
  private readonly frameKey = getWindowFrameKey();

  constructor(private readonly client: PageMessenger) {
    window._BindToParent = (frameKey, registry, name) => this.bind(frameKey, registry, name);
  }

  BindIpcToListener = (name: string, callback: Callback): void => {
    this.ListenerBody.set(name, [...(this.ListenerBody.get(name) ?? []), callback]);
    this.bind(this.frameKey, this.ListenerBody, name);
  };

  /** Removes one registration. */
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
          // This is a fault of the page, and its other listeners must still be called.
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
