import type { Messages } from './messages';
import { PLUGINS } from './inBrowser/protocol';
import type { HostPlugins, PluginStart, Sender, Unsubscribe } from './types';

type Hear = (data: unknown) => void;

/** The client's side of the plug-ins that pages embed. An element whose type has none gets no answers. */
export class Plugins implements HostPlugins {
  private readonly types = new Map<string, PluginStart>();
  /** The running plug-ins of each document, by their elements. */
  private readonly running = new Map<string, Map<unknown, Hear>>();

  constructor(messages: Messages) {
    messages.on(PLUGINS, (sender, number, name, data) => {
      const start = this.types.get(name as string);
      if (!start) return;
      const plugins = this.ofDocument(sender);
      const hear = plugins.get(number) ?? start((answer) => sender.reply(PLUGINS, number, answer), sender);
      plugins.set(number, hear);
      hear(data);
    });
  }

  register(name: string, start: PluginStart): Unsubscribe {
    this.types.set(name, start);
    return () => {
      if (this.types.get(name) === start) this.types.delete(name);
    };
  }

  /** Plug-ins end with their document. The next one in the same frame may have fewer rights. */
  private ofDocument(sender: Sender): Map<unknown, Hear> {
    const { document } = sender.frame;
    const present = this.running.get(document);
    if (present) return present;
    const fresh = new Map<unknown, Hear>();
    this.running.set(document, fresh);
    sender.onGone(() => this.running.delete(document));
    return fresh;
  }
}
