import type { Messages } from './messages';
import { PLUGINS } from './inBrowser/protocol';
import type { HostPage, HostPlugins, PluginStart, Unsubscribe } from './types';

type Hear = (data: unknown) => void;

/** The client's side of the plug-ins that pages embed. An element whose type has none gets no answers. */
export class Plugins implements HostPlugins {
  private readonly types = new Map<string, PluginStart>();
  /** The running plug-ins of a page's present documents, by frame and element. */
  private readonly running = new WeakMap<HostPage, Map<string, Hear>>();

  constructor(messages: Messages) {
    messages.on(PLUGINS, (sender, number, name, data) => {
      const start = this.types.get(name as string);
      if (!start) return;
      const ofPage = this.ofPage(sender.page);
      const key = `${sender.frame.id} ${String(number)}`;
      if (!ofPage.has(key))
        ofPage.set(
          key,
          start((answer) => sender.reply(PLUGINS, number, answer), sender),
        );
      ofPage.get(key)!(data);
    });
  }

  register(name: string, start: PluginStart): Unsubscribe {
    this.types.set(name, start);
    return () => {
      if (this.types.get(name) === start) this.types.delete(name);
    };
  }

  private ofPage(page: HostPage): Map<string, Hear> {
    const present = this.running.get(page);
    if (present) return present;
    const fresh = new Map<string, Hear>();
    this.running.set(page, fresh);
    // The plug-ins end with the document.
    page.once('load-started', () => this.running.delete(page));
    return fresh;
  }
}
