// The page bridge calls `parent.h5PluginAction`, and a frame of another origin cannot touch its parent. It gets a
// stand-in, whose calls go through the main process: that hears the school's hosts only.
import type { PrivateMessenger } from '../../../sharedIPC/privateChannels';
import { hearWholePage } from '../../wholePage';
import type { ActionCallback, PluginAction } from './types';

/** In a view's page: carries out what its frames call. */
export function serveFrames(client: PrivateMessenger): void {
  client.on('parent/call', (key, action, params) => {
    const answer: ActionCallback = (result) => client.send('parent/answer', key, result);
    window.h5PluginAction?.(action, params as object, key ? answer : undefined);
  });
}

/** In a frame right inside a view's page. One that can reach its parent keeps it. */
export function standInForParent(client: PrivateMessenger): void {
  const real = window.parent;
  if (real === window || real !== window.top || window.frameElement) return;

  const callbacks = new Map<unknown, ActionCallback>();
  client.on('parent/answer', (key, result) => callbacks.get(key)?.(result));
  const h5PluginAction: PluginAction = (action, params, callback) => {
    hearWholePage(client);
    // Answers reach all frames of the page.
    const key = callback && crypto.getRandomValues(new Uint32Array(2)).join('-');
    if (callback) callbacks.set(key, callback);
    client.send('parent/call', key, action, params);
  };

  // In all else it is the real one, and the browser refuses what it would refuse of that. Its own `parent` is the real
  // top window, where a page that climbs up to `top` comes to an end.
  const standIn: object = new Proxy(
    {},
    {
      get(_, name): unknown {
        if (name === 'h5PluginAction') return h5PluginAction;
        if (name === 'window' || name === 'self') return standIn;
        const member: unknown = Reflect.get(real, name);
        return typeof member === 'function' ? member.bind(real) : member;
      },
      set: (_, name, value) => Reflect.set(real, name, value),
      has: (_, name) => name === 'h5PluginAction' || name in real,
    },
  );
  Object.assign(window, { parent: standIn });

  // Pages tell their parent's messages by `event.source === parent`.
  const source = Object.getOwnPropertyDescriptor(MessageEvent.prototype, 'source')!;
  Object.defineProperty(MessageEvent.prototype, 'source', {
    get(this: MessageEvent): unknown {
      const sender: unknown = source.get!.call(this);
      return sender === real ? standIn : sender;
    },
  });
}
