import { localData } from '@/data/localData';
import { host, type HostPage, type Sender } from '@/shell';
import { StoreChannel } from '../sharedIPC/store';

/** Gives pages their part in the persistent store. The host lets only pages with the page API speak to it. */
export class StoreService {
  /** Frames that keep values, each with the document that it holds now. */
  private readonly readers = new Map<string, Sender>();
  private readonly pages = new WeakSet<HostPage>();
  /** The page whose change is being made; it knows of it. */
  private writer?: Sender;

  constructor(
    private readonly messages = host.messages,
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
      for (const reader of this.readers.values()) {
        if (reader.frame.id !== this.writer?.frame.id) reader.reply(StoreChannel.CHANGED, name);
      }
    });
  }

  private change(sender: Sender, work: () => boolean): boolean {
    this.remember(sender);
    this.writer = sender;
    try {
      return work();
    } finally {
      this.writer = undefined;
    }
  }

  private remember(sender: Sender): void {
    const { page, frame } = sender;
    this.readers.set(frame.id, sender);
    if (this.pages.has(page)) return;
    this.pages.add(page);
    page.on('destroyed', () => {
      for (const [id, reader] of this.readers) if (reader.page === page) this.readers.delete(id);
    });
  }
}

export const storeService = new StoreService();
