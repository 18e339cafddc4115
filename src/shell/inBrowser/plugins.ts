// Today's browsers load no plug-ins. An `embed` element of one of the client's types still gets the two things that
// pages use: `postMessage` and "message" events. The other side of the plug-in runs in the client.
import type { PageMessenger } from '../types';
import { PLUGINS } from './protocol';

export function linkPlugins(client: PageMessenger): void {
  const elements = new Map<number, WeakRef<HTMLEmbedElement>>();
  const numbers = new WeakMap<HTMLEmbedElement, number>();

  const numberOf = (element: HTMLEmbedElement): number => {
    const known = numbers.get(element);
    if (known !== undefined) return known;
    const number = elements.size + 1;
    numbers.set(element, number);
    elements.set(number, new WeakRef(element));
    return number;
  };

  Object.defineProperty(HTMLEmbedElement.prototype, 'postMessage', {
    configurable: true,
    writable: true,
    value(this: HTMLEmbedElement, data: unknown) {
      const name = /^application\/x-ppapi-(\w+)$/.exec(this.type)?.[1];
      if (name) client.send(PLUGINS, numberOf(this), name, data);
    },
  });
  client.on(PLUGINS, (number, data) => {
    elements
      .get(number as number)
      ?.deref()
      ?.dispatchEvent(new MessageEvent('message', { data }));
  });
}
