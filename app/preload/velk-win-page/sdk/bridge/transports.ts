// Transports to hosts that have no native bridge object.
import { shared, split, type Surroundings, tell } from './surroundings';
import type { Callback, Transport } from './types';

const FRAME_LIVES_MS = 3000;
const LOCAL_PREFIX = '/hybridaction/';

export const randomId = (): string =>
  'xxxxxxxx_xxxx_4xxx_yxxx_xxxxxxxxxxxx'.replace(/[xy]/g, (kind) => {
    const digit = Math.floor(Math.random() * 16);
    return (kind === 'x' ? digit : 8 + (digit % 4)).toString(16);
  });

/** A development server answers the frame's request with the reply as JSON. */
function replyIn(frame: HTMLIFrameElement): unknown {
  try {
    return JSON.parse(frame.contentDocument?.body.firstElementChild?.textContent || '{}');
  } catch {
    return {};
  }
}

/** The host watches which addresses hidden frames load, and answers by calling a global function. */
function frameTransport(prefix: string, isOlder: boolean): Transport {
  let calls = 0;

  function answerer(name: string, callback: Callback) {
    return (shared[name] = (...values: unknown[]): void => {
      tell(callback, ...(values.length > 0 || isOlder ? values : ['']), name);
      if (callback.remove) callback.remove(name);
      else delete shared[name];
    });
  }

  return (action, ...given) => {
    const [params = {}, callback] = split(given[0], given[1]);
    const frame = document.createElement('iframe');
    const attributes = { style: 'display:none;', height: '0px', width: '0px', frameborder: '0' };
    for (const [name, value] of Object.entries(attributes)) frame.setAttribute(name, value);
    document.documentElement.append(frame);
    let url = `${prefix}${action}?data=${encodeURIComponent(JSON.stringify(params))}`;
    if (callback) {
      const name = `__cb__${action}__${randomId()}__${calls++}`;
      const answer = answerer(name, callback);
      url += `&__callback__=${name}`;
      if (prefix === LOCAL_PREFIX) frame.onload = isOlder ? answer : () => answer(replyIn(frame));
    }
    frame.src = url;
    setTimeout(() => frame.remove(), FRAME_LIVES_MS);
  };
}

/** Returns the parent page if it relays calls. A top-level page is its own parent. */
function receiver(): { h5PluginAction: Transport } | undefined {
  const above = parent as unknown as { h5PluginAction: Transport };
  try {
    return typeof above.h5PluginAction === 'function' ? above : undefined;
  } catch {
    // Reading a parent of another origin throws.
    return undefined;
  }
}

/** The transport of the desktop client. */
const parentRelay: Transport = (action, ...given) => {
  const [params = {}, callback] = split(given[0], given[1]);
  params.hybrid_sdk_framekey = shared.hybrid_sdk_framekey;
  receiver()?.h5PluginAction(action, params, callback);
};

export function chooseTransport({ isInApp, isOwnProduct, isOlder, debug }: Surroundings): Transport {
  if (/localhost|127\.0\.0\.1/.test(location.origin)) {
    debug('本地环境，createHybrid');
    return frameTransport(LOCAL_PREFIX, isOlder);
  }
  if (isInApp) return frameTransport('wendalhybrid://', isOlder);
  return isOwnProduct ? parentRelay : () => {};
}
