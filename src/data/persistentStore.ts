import { EmptyValueMap } from '@/enum/common';
import { LocalDataLog } from '@/logger';
import { membersOfKey, readMember, withMember, withoutMember } from './dottedKey';
import { StoreFile } from './storeFile';

/** Returns a copy in the form that the file has. There, an absent value and null are written as texts. */
function encode(value: unknown): unknown {
  if (value === null) return EmptyValueMap.NULL;
  const text = JSON.stringify(value) as string | undefined;
  return text === undefined ? EmptyValueMap.UNDEFINED : JSON.parse(text);
}

function decode(value: unknown): unknown {
  if (value === EmptyValueMap.UNDEFINED) return undefined;
  return value === EmptyValueMap.NULL ? null : value;
}

/** Either text in which dots separate the names, such as "appInfo.uid", or the list of the names. */
type Key = string | readonly string[];

/**
 * The values that outlive a run. Only the main process has this store, and pages use it through the page API.
 * A key with several names stands for a member: "appInfo.uid".
 *
 * `set`, `del` and `reset` return true once the change is in the file, where it survives even if the client is killed.
 */
export class LocalData {
  private readonly file: StoreFile;
  private readonly listeners = new Set<(name: string) => void>();
  /** The names that were set during the current call of `together` or `soon`, and whether their values have changed. */
  private gathered?: Map<string, boolean>;

  constructor(path: string) {
    this.file = new StoreFile(path, (names) => this.tell(names));
  }

  /** Returns a copy of the value. The default value is ignored, and callers apply their own. */
  get<Value = unknown>(key: Key, _defaultValue?: unknown): Value | null | undefined {
    const value = this.view<Value>(key);
    return typeof value === 'object' ? structuredClone(value) : value;
  }

  /** Returns the value itself, which is frozen. Use this for what is too large to be copied each time. */
  view<Value = unknown>(key: Key): Value | null | undefined {
    const names = membersOfKey(key);
    return names && (decode(readMember(this.file.get(names[0]), names.slice(1))) as Value | null | undefined);
  }

  set(key: Key, data?: unknown, _expires?: unknown): boolean {
    return this.change(key, (root, names) => withMember(root, names, encode(data)));
  }

  del(key: Key): boolean {
    return this.change(key, withoutMember);
  }

  /** Deletes the keys, because no key has a declared default to which it could return. @offered */
  reset(keys: string | readonly string[]): boolean {
    return this.together(() => {
      for (const key of [keys].flat()) this.del(key);
    });
  }

  /** Makes all changes of `work` with one write of the file. Returns whether they are in the file. */
  together(work: () => void): boolean {
    return this.gather(work, (names) => this.file.save(names));
  }

  /**
   * Makes changes that may get lost if the client is killed. They reach the file some seconds later, with one write for
   * all of them, because each write takes longer the more lessons are kept.
   */
  soon(work: () => void): void {
    this.gather(work, () => {
      this.file.saveSoon();
      return true;
    });
  }

  /** Call this before the process ends. */
  _close(): void {
    this.file.finish();
  }

  /** Calls the listener with the name of each changed top member, such as "appInfo" after a change of "appInfo.uid". */
  onChange(listener: (name: string) => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  /** Inside of another call, the changes are saved with those of that call. */
  private gather(work: () => void, save: (names: Iterable<string>) => boolean): boolean {
    if (this.gathered) {
      work();
      return true;
    }
    const gathered = (this.gathered = new Map<string, boolean>());
    let isKept: boolean;
    try {
      work();
    } finally {
      // If `work` throws, the changes that it has made before are kept too.
      this.gathered = undefined;
      isKept = save(gathered.keys());
      this.tell([...gathered].flatMap(([name, isNew]) => (isNew ? name : [])));
    }
    return isKept;
  }

  private change(key: Key, next: (root: unknown, names: string[]) => unknown): boolean {
    const names = membersOfKey(key);
    if (!names) {
      LocalDataLog.error('本地数据键名无效', key);
      return false;
    }
    const [name, ...deeper] = names;
    let value: unknown;
    try {
      value = next(deeper.length > 0 ? this.file.get(name) : undefined, deeper);
    } catch (error) {
      LocalDataLog.error('本地数据无法保存', key, error);
      return false;
    }
    const isNew = this.file.put(name, value);
    if (this.gathered) {
      this.gathered.set(name, isNew || this.gathered.get(name) === true);
      return true;
    }
    // If the file could be read only now, its own value may have replaced the new one.
    const isKept = this.file.save([name]) && (!isNew || this.file.get(name) === value);
    if (isNew) this.tell([name]);
    return isKept;
  }

  private tell(names: Iterable<string>): void {
    for (const name of names) {
      for (const listener of this.listeners) {
        try {
          listener(name);
        } catch (error) {
          // The change itself has succeeded, and the other listeners must still hear of it.
          LocalDataLog.error('本地数据变更通知失败', name, error);
        }
      }
    }
  }
}
