import { localData } from '@/data/localData';
import { host, type HostMessages, type Sender } from '@/shell';
import { StoreChannel } from '../sharedIPC/store';

/** Gives pages their part in the persistent store. The host lets only pages with the page API speak to it. */
export class StoreService {
  /** Documents that keep values, by their names. */
  private readonly readers = new Map<string, Sender>();
  /** The document whose change is being made; it knows of it. */
  private writer?: string;

  constructor(
    private readonly messages: HostMessages = host.messages,
    private readonly store = localData,
  ) {}

  _start(): void {
    this.messages.handleSync(StoreChannel.READ, (sender, keys) => {
      this.remember(sender);
      return (keys as string[]).map((key) => this.store.get(key));
    });
    this.messages.handle(StoreChannel.WRITE, (sender, key, value) =>
      this.change(sender, () => this.store.set(key as string, value)),
    );
    this.messages.handle(StoreChannel.REMOVE, (sender, key) =>
      this.change(sender, () => this.store.del(key as string)),
    );
    this.store.onChange((name) => {
      for (const [document, reader] of this.readers) {
        if (document !== this.writer) reader.reply(StoreChannel.CHANGED, name);
      }
    });
  }

  private change(sender: Sender, work: () => boolean): boolean {
    this.remember(sender);
    this.writer = sender.frame.document;
    try {
      return work();
    } finally {
      this.writer = undefined;
    }
  }

  private remember(sender: Sender): void {
    const { document } = sender.frame;
    if (this.readers.has(document)) return;
    this.readers.set(document, sender);
    sender.onGone(() => this.readers.delete(document));
  }
}

export const storeService = new StoreService();
