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

/** A change to a page's storage. If the value is null, the entry is removed. */
export interface StorageChange {
  key: string;
  val: string | null;
}

/** How long the client waits for a page to hand over its storage. */
const PATIENCE_MS = 1500;

/** The entries from which a home page knows that somebody is signed in, and who. */
const PUPIL = 'win_student_userInfo';
const SIGNED_IN = 'is_login';
/** The pupil's choice in the login overlay, "true" or "false". */
const STAYS = 'auto_login';

const entriesOf = (saved: unknown): StorageEntry[] => {
  const list: unknown = Array.isArray(saved) ? saved[0] : undefined;
  if (!Array.isArray(list)) return [];
  return list.filter(
    (one): one is StorageEntry => isObject(one) && typeof one.key === 'string' && typeof one.val === 'string',
  );
};

/** Returns the changes that turn the first storage into the second. */
function changesBetween(before: readonly StorageEntry[], after: readonly StorageEntry[]): StorageChange[] {
  const [old, now] = [before, after].map((entries) => new Map(entries.map(({ key, val }) => [key, val])));
  return [
    ...after.filter(({ key, val }) => old.get(key) !== val),
    ...before.filter(({ key }) => !now.has(key)).map(({ key }) => ({ key, val: null })),
  ];
}

function withChanges(entries: readonly StorageEntry[], changes: readonly StorageChange[]): StorageEntry[] {
  const all = new Map([...entries, ...changes].map(({ key, val }) => [key, val]));
  return [...all].flatMap(([key, val]) => (val === null ? [] : { key, val }));
}

/**
 * Carries the pupil's page storage between the online and the offline home page, because the browser keeps them apart.
 * A page hands its storage over before it is replaced. The next page gets it before its first script runs.
 */
export class HomeStorage {
  private readonly waiting = new Map<HostPage, (() => void)[]>();
  /** The changes for the next page, if that page is of the given kind. */
  private next: { isLocal: boolean; changes: StorageChange[] } | undefined;
  /** The storage with which the offline page began. Kept until the online page has got the changes since then. */
  private offline: StorageEntry[] | undefined;
  /** What the offline page has changed in its storage since then. */
  private changes: StorageChange[] = [];
  /** The part of that storage which comes from the file. */
  private filed: StorageEntry[] = [];
  /** What the first online page of this run has to know of the login. Its storage cannot be reached before. */
  private login: readonly StorageChange[] = [];
  /** True while the offline page begins. The error page is local too, but gets no storage of the pupil. */
  private isOfflineBeginning = false;

  constructor(
    private readonly file = krvLocalStorage,
    private readonly records: Pick<typeof localData, 'get' | 'del'> = localData,
  ) {}

  /** Asks the page for its storage, and waits until the file has it. The error page has no storage of the pupil. */
  async save(page: HostPage): Promise<void> {
    if (host.session.filePath(page.url()) === APP_CONFIG.pageError) return;
    await new Promise<void>((done) => {
      const timer = setTimeout(done, PATIENCE_MS);
      const end = (): void => {
        clearTimeout(timer);
        done();
      };
      this.waiting.set(page, [...(this.waiting.get(page) ?? []), end]);
      // A page without this function has nothing to hand over.
      const script = 'typeof client_localStorage === "function" && (client_localStorage(), true)';
      page.run(script).then((has) => has || end(), end);
    });
  }

  /**
   * Called when a page has handed over its storage. `saved` is a list with one element: the list of the entries. The offline
   * page shares its storage with games. Their entries stay out of the file, or else a later offline page would put them in
   * the place of newer ones.
   */
  arrived(page: HostPage, saved: unknown): void {
    if (this.offline && host.session.isLocal(page.url())) {
      this.changes = changesBetween(this.offline, entriesOf(saved));
      this.file.createFile([withChanges(this.filed, this.changes)]);
    } else this.file.createFile(saved);
    for (const end of this.waiting.get(page) ?? []) end();
    this.waiting.delete(page);
  }

  /** Called before the offline page is loaded. */
  async readyForOffline(): Promise<void> {
    // If the pupil has signed out since the offline page last ran, that page must not still know the pupil.
    this.filed = entriesOf(await this.file.readFile());
    this.next = { isLocal: true, changes: [{ key: PUPIL, val: null }, ...this.filed] };
  }

  /** Called before the online page replaces the offline one. The online page gets the changes made in the meantime. */
  async leaveOffline(page: HostPage): Promise<void> {
    if (!this.offline) return;
    await this.save(page);
    this.next = { isLocal: false, changes: this.changes };
  }

  /** Returns the changes that a new page must make to its storage before its first script runs. */
  take(url: string): StorageChange[] {
    const login = host.session.isLocal(url) ? [] : this.login;
    if (login.length > 0) this.login = [];
    if (this.next?.isLocal !== host.session.isLocal(url)) return [...login, ...this.kept()];
    const { isLocal, changes } = this.next;
    this.next = undefined;
    this.isOfflineBeginning = isLocal;
    if (!isLocal) this.offline = undefined;
    return [...login, ...changes, ...this.kept()];
  }

  /** Returns the entries that the client keeps itself. They are newer than the copy of any page. */
  kept(): StorageChange[] {
    return keptEntries.flatMap((key) => {
      const record = this.records.get<{ data?: unknown }>(key);
      if (!record) return [];
      return { key, val: typeof record.data === 'string' ? record.data : null };
    });
  }

  /** Called when a new page has changed its storage. `entries` is the storage after that. */
  begun(url: string, entries: StorageEntry[]): void {
    if (!this.isOfflineBeginning || !host.session.isLocal(url)) return;
    this.isOfflineBeginning = false;
    if (this.offline) return;
    this.offline = entries;
    this.changes = [];
  }

  /** Whether the pupil who has signed in last wants to be signed in at the next start too. */
  async staysSignedIn(): Promise<boolean> {
    const entries = entriesOf(await this.file.readFile());
    return entries.find(({ key }) => key === STAYS)?.val !== 'false';
  }

  /**
   * Call this before the first home page loads, if the pupil is still signed in. After a sudden end, the page's storage
   * can be a minute older than the login.
   */
  beginSignedIn(): void {
    const pupil = this.records.get<{ data?: unknown }>(PUPIL)?.data;
    if (typeof pupil !== 'string') return;
    this.login = [
      { key: PUPIL, val: pupil },
      { key: SIGNED_IN, val: 'true' },
    ];
  }

  /** Call this before the first home page loads. Neither the online nor the offline page will know the last pupil. */
  async beginSignedOut(): Promise<void> {
    // If the client was killed soon after the sign-in, the browser has lost the choice, and the box would be ticked again.
    const choice = (await this.staysSignedIn()) ? [] : [{ key: STAYS, val: 'false' }];
    this.login = [...[PUPIL, SIGNED_IN].map((key) => ({ key, val: null })), ...choice];
    this.records.del(PUPIL);
    await this.forget([]);
  }

  /**
   * Removes the pupil and all entries that contain one of these texts from the file. If the next start is offline, the
   * offline page would get them from there.
   */
  async forget(texts: readonly string[]): Promise<void> {
    const entries = entriesOf(await this.file.readFile());
    const left = entries.filter(({ key, val }) => key !== PUPIL && !texts.some((text) => val.includes(text)));
    if (left.length < entries.length) this.file.createFile([left]);
  }
}

export const homeStorage = new HomeStorage();
