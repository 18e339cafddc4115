// The page bridge calls `parent.h5PluginAction`, and a frame of another origin cannot touch its parent. It gets a
// stand-in, whose calls go through the main process: that hears the school's hosts only.
import type { PageMessenger } from '../../../sharedIPC/messenger';
import { PageObjectChannel as Channel } from '../../../sharedIPC/pageObject';
import { hearWholePage } from '../../wholePage';
import type { ActionCallback, PluginAction } from './types';

/** What the browser lets a frame have of a window of any origin. */
const openMembers = ['postMessage', 'focus', 'blur', 'close', 'closed', 'length', 'location', 'opener', 'top'] as const;
const namesOfItself = ['window', 'self', 'frames', 'parent'];

/** In a view's page: carries out what its frames call. */
export function serveFrames(client: PageMessenger): void {
  client.on(Channel.PARENT_CALL, (key, action, params) => {
    const answer: ActionCallback = (result) => client.send(Channel.PARENT_ANSWER, key, result);
    window.h5PluginAction?.(action as string, params as object, key ? answer : undefined);
  });
}

/** In a frame right inside a view's page. One that can reach its parent keeps it. */
export function standInForParent(client: PageMessenger): void {
  const real = window.parent;
  if (real === window || real !== window.top || window.frameElement) return;

  const callbacks = new Map<unknown, ActionCallback>();
  client.on(Channel.PARENT_ANSWER, (key, result) => callbacks.get(key)?.(result));
  const h5PluginAction: PluginAction = (action, params, callback) => {
    hearWholePage(client);
    // Answers reach all frames of the page.
    const key = callback && crypto.getRandomValues(new Uint32Array(2)).join('-');
    if (callback) callbacks.set(key, callback);
    client.send(Channel.PARENT_CALL, key, action, params);
  };

  const standIn = { h5PluginAction };
  for (const name of namesOfItself) Object.defineProperty(standIn, name, { value: standIn });
  for (const name of openMembers) {
    const get = (): unknown => {
      const member: unknown = Reflect.get(real, name);
      return typeof member === 'function' ? member.bind(real) : member;
    };
    Object.defineProperty(standIn, name, { get });
  }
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
