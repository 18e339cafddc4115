// The page bridge calls `parent.h5PluginAction`, but a frame of another origin cannot touch its parent. It gets a
// stand-in, whose calls go through the main process, which accepts them from the school's hosts only.
import type { PrivateMessenger } from '../../../sharedIPC/privateChannels';
import { hearWholePage } from '../../wholePage';
import type { ActionCallback, PluginAction } from './types';

/** Runs in a view's page, and carries out the calls of its frames. */
export function serveFrames(client: PrivateMessenger): void {
  client.on('parent/call', (key, action, params) => {
    const answer: ActionCallback = (result) => client.send('parent/answer', key, result);
    window.h5PluginAction?.(action, params as object, key ? answer : undefined);
  });
}

/** Runs in the frames directly inside a view's page. A frame that can reach its parent keeps the real one. */
export function standInForParent(client: PrivateMessenger): void {
  const real = window.parent;
  if (real === window || real !== window.top || window.frameElement) return;

  const callbacks = new Map<unknown, ActionCallback>();
  client.on('parent/answer', (key, result) => callbacks.get(key)?.(result));
  const h5PluginAction: PluginAction = (action, params, callback) => {
    hearWholePage(client);
    // Answers reach all frames of the page, so the key must be unique among them.
    const key = callback && crypto.getRandomValues(new Uint32Array(2)).join('-');
    if (callback) callbacks.set(key, callback);
    client.send('parent/call', key, action, params);
  };

  // Everything else goes to the real parent, with the browser's usual limits. The stand-in's own `parent` is the real
  // top window, so a page that climbs from parent to parent still arrives at `top`.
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

  // Pages recognise messages of their parent by `event.source === parent`.
  const source = Object.getOwnPropertyDescriptor(MessageEvent.prototype, 'source')!;
  Object.defineProperty(MessageEvent.prototype, 'source', {
    get(this: MessageEvent): unknown {
      const sender: unknown = source.get!.call(this);
      return sender === real ? standIn : sender;
    },
  });
}
