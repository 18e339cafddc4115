/*
 * Answers pages' reads, writes and removals, and tells the other documents which key has changed.
 * A document joins the readers with its first request of any kind and leaves when its page is
 * gone. Notices carry only the key, so a reader has to ask again for the value.
 */
import { localData } from '@/data/localData';
import { host, type HostMessages, type Sender } from '@/shell';
import { type PrivateHandlers, storeChannels } from '../sharedIPC/privateChannels';
import { servePrivate } from './serve';

/** Gives pages their part in the persistent store. */
export class StoreService {
  /** Documents that keep values, by their names. */
  private readonly readers = new Map<string, Sender>();
  /** The document whose change is being made. It needs no notice of that change. */
  private writer?: string;

  constructor(
    private readonly messages: HostMessages = host.messages,
    private readonly store = localData,
  ) {}

  _start(): void {
    const handlers: PrivateHandlers<Sender, typeof storeChannels> = {
      'localData/read': (sender, keys) => {
        // Joins before reading, so that no change after this read goes unnoticed.
        this.remember(sender);
        return keys.map((key) => this.store.view(key));
      },
      'localData/write': (sender, key, value) => this.change(sender, () => this.store.set(key, value)),
      'localData/remove': (sender, key) => this.change(sender, () => this.store.del(key)),
    };
    servePrivate(storeChannels, handlers, this.messages);
    this.store.onChange((name) => {
      for (const [document, reader] of this.readers) {
        if (document !== this.writer) reader.reply('localData/changed', name);
      }
    });
  }

  private change(sender: Sender, work: () => boolean): boolean {
    this.remember(sender);
    this.writer = sender.frame.document;
    try {
      return work();
    } finally {
      // Cleared even if the work throws; otherwise this document would miss later changes by
      // others. The store must report a change before work returns, or the writer would be told
      // too.
      this.writer = undefined;
    }
  }

  private remember(sender: Sender): void {
    const { document } = sender.frame;
    // The first sender stays, so onGone is hooked up once for each document.
    if (this.readers.has(document)) return;
    this.readers.set(document, sender);
    sender.onGone(() => this.readers.delete(document));
  }
}

export const storeService = new StoreService();
