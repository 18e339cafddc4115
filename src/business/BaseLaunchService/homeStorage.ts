import { APP_CONFIG } from '@/config/businessConfig';
import { krvLocalStorage } from '@/data/krvLocalStorage';
import { localData } from '@/data/localData';
import { keptEntries } from '@/enum/storeKeys';
import { host, type HostPage } from '@/shell';
import { isObject } from '@/utils/kinds';

export interface StorageEntry {
  key: string;
  val: string;
}

/** A page's storage lacks the entry from then on when the value is null. */
export interface StorageChange {
  key: string;
  val: string | null;
}

/** A page that does not hand its storage over holds nothing up for longer. */
const PATIENCE_MS = 1500;

const PUPIL = 'win_student_userInfo';

const entriesOf = (saved: unknown): StorageEntry[] => {
  const list: unknown = Array.isArray(saved) ? saved[0] : undefined;
  if (!Array.isArray(list)) return [];
  return list.filter(
    (one): one is StorageEntry => isObject(one) && typeof one.key === 'string' && typeof one.val === 'string',
  );
};

/** What makes the second storage of the first, as far as its own page has changed it. */
export function changesBetween(before: readonly StorageEntry[], after: readonly StorageEntry[]): StorageChange[] {
  const [old, now] = [before, after].map((entries) => new Map(entries.map(({ key, val }) => [key, val])));
  return [
    ...after.filter(({ key, val }) => old.get(key) !== val),
    ...before.filter(({ key }) => !now.has(key)).map(({ key }) => ({ key, val: null })),
  ];
}

/**
 * The pupil's page storage on its way between the online home page and the offline one, which the browser keeps apart.
 * Each page hands it over before it is left, and the next one has it before its own first script runs.
 */
export class HomeStorage {
  private readonly waiting = new Map<HostPage, (() => void)[]>();
  /** For the next page, if it is of that kind. */
  private next: { isLocal: boolean; changes: StorageChange[] } | undefined;
  /** What the offline page has begun with, until the online page has got what was changed since. */
  private offline: StorageEntry[] | undefined;
  /** The error page, which is a local one as well, begins with nothing of the pupil's. */
  private isOfflineBeginning = false;

  constructor(
    private readonly file = krvLocalStorage,
    private readonly records: Pick<typeof localData, 'get'> = localData,
  ) {}

  /** Has the page hand its storage over; done once it is in the file. The error page has nothing of the pupil's. */
  async save(page: HostPage): Promise<void> {
    if (host.session.filePath(page.url()) === APP_CONFIG.pageError) return;
    await new Promise<void>((done) => {
      const timer = setTimeout(done, PATIENCE_MS);
      const end = (): void => {
        clearTimeout(timer);
        done();
      };
      this.waiting.set(page, [...(this.waiting.get(page) ?? []), end]);
      // A page without the function has nothing to hand over.
      const script = 'typeof client_localStorage === "function" && (client_localStorage(), true)';
      page.run(script).then((has) => has || end(), end);
    });
  }

  /** A page has handed its storage over: a list whose one element is the list of its entries. */
  arrived(page: HostPage, saved: unknown): void {
    this.file.createFile(saved);
    for (const end of this.waiting.get(page) ?? []) end();
    this.waiting.delete(page);
  }

  /** The offline page is about to be loaded. */
  async readyForOffline(): Promise<void> {
    // The offline page must not go on with a pupil who has signed out since it last ran.
    const changes = [{ key: PUPIL, val: null }, ...entriesOf(await this.file.readFile())];
    this.next = { isLocal: true, changes };
  }

  /** The offline page is left for the online one, which gets what has changed meanwhile. */
  async leaveOffline(page: HostPage): Promise<void> {
    const before = this.offline;
    if (!before) return;
    await this.save(page);
    this.next = { isLocal: false, changes: changesBetween(before, entriesOf(await this.file.readFile())) };
  }

  /** For a page that begins: what it is to change before its first script. */
  take(url: string): StorageChange[] {
    if (this.next?.isLocal !== host.session.isLocal(url)) return this.kept();
    const { isLocal, changes } = this.next;
    this.next = undefined;
    this.isOfflineBeginning = isLocal;
    if (!isLocal) this.offline = undefined;
    return [...changes, ...this.kept()];
  }

  /** Newer than any page's own copy. */
  kept(): StorageChange[] {
    return keptEntries.flatMap((key) => {
      const record = this.records.get<{ data?: unknown }>(key);
      if (!record) return [];
      return { key, val: typeof record.data === 'string' ? record.data : null };
    });
  }

  /** The page has changed its storage, which now looks like this. */
  begun(url: string, entries: StorageEntry[]): void {
    if (!this.isOfflineBeginning || !host.session.isLocal(url)) return;
    this.isOfflineBeginning = false;
    this.offline ??= entries;
  }

  /** Takes the pupil, and entries with one of these texts, out of the file: the next start may be without network. */
  async forget(texts: readonly string[]): Promise<void> {
    const entries = entriesOf(await this.file.readFile());
    const left = entries.filter(({ key, val }) => key !== PUPIL && !texts.some((text) => val.includes(text)));
    if (left.length < entries.length) this.file.createFile([left]);
  }
}

export const homeStorage = new HomeStorage();
