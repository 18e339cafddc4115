import type { Messages } from './messages';
import { PLUGINS } from './inBrowser/protocol';
import type { HostPage, HostPlugins, PluginStart, Unsubscribe } from './types';

type Hear = (data: unknown) => void;

/** The client's counterparts of plug-ins that pages embed; a type without one stays silent. */
export class Plugins implements HostPlugins {
  private readonly types = new Map<string, PluginStart>();
  /** Those that a page's present documents talk to, by frame and element. */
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
    // They end with the document.
    page.once('load-started', () => this.running.delete(page));
    return fresh;
  }
}
