import { EmptyValueMap } from '@/enum/common';
import { LocalDataLog } from '@/logger';
import { membersOfKey, readMember, withMember, withoutMember } from './dottedKey';
import { StoreFile } from './storeFile';

/** In the file, an absent value and null are written as texts. */
function encode(value: unknown): unknown {
  if (value === undefined || typeof value === 'function') return EmptyValueMap.UNDEFINED;
  return value === null ? EmptyValueMap.NULL : value;
}

function decode(value: unknown): unknown {
  if (value === EmptyValueMap.UNDEFINED) return undefined;
  return value === EmptyValueMap.NULL ? null : value;
}

/**
 * The values that outlive a run. Only the main process has this store, and pages use it through the page API.
 * A key with dots names a member: "appInfo.uid".
 *
 * `set`, `del` and `reset` return true once the change is in the file, where it survives even if the client is killed.
 */
export class LocalData {
  private readonly file: StoreFile;
  private readonly listeners = new Set<(name: string) => void>();
  /** The names that have changed during the current call of `together`. */
  private changed?: Set<string>;

  constructor(path: string) {
    this.file = new StoreFile(path, (names) => this.tell(names));
  }

  /** Returns a copy of the value. The default value is ignored, and callers apply their own. */
  get<Value = unknown>(key: string, _defaultValue?: unknown): Value | null | undefined {
    const names = membersOfKey(key);
    const text = names && this.file.get(names[0]);
    if (!text) return undefined;
    return decode(readMember(JSON.parse(text), names.slice(1))) as Value | null | undefined;
  }

  set(key: string, data?: unknown, _expires?: unknown): boolean {
    return this.change(key, (root, names) => withMember(root, names, encode(data)));
  }

  del(key: string): boolean {
    return this.change(key, (root, names) => withoutMember(root, names));
  }

  /** Deletes the keys, because no key has a declared default to which it could return. */
  reset(keys: string | readonly string[]): boolean {
    return this.together(() => {
      for (const key of [keys].flat()) this.del(key);
    });
  }

  /** Makes all changes of `work` with one write of the file. Returns whether they are in the file. */
  together(work: () => void): boolean {
    if (this.changed) {
      work();
      return true;
    }
    const changed = (this.changed = new Set());
    try {
      work();
    } finally {
      // If `work` throws, the changes that it has made before are kept too.
      this.changed = undefined;
      this.file.save();
      this.tell(changed);
    }
    return this.file.save();
  }

  /** Calls the listener with the name of each changed top member, such as "appInfo" after a change of "appInfo.uid". */
  onChange(listener: (name: string) => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  private change(key: string, next: (root: unknown, names: string[]) => unknown): boolean {
    const names = membersOfKey(key);
    if (!names) {
      LocalDataLog.error('本地数据键名无效', key);
      return false;
    }
    const [name, ...deeper] = names;
    const before = deeper.length > 0 ? this.file.get(name) : undefined;
    let text: string | undefined;
    try {
      text = JSON.stringify(next(before ? JSON.parse(before) : undefined, deeper));
    } catch (error) {
      LocalDataLog.error('本地数据无法保存', key, error);
      return false;
    }
    const isNew = this.file.put(name, text);
    if (this.changed) {
      if (isNew) this.changed.add(name);
      return true;
    }
    // If the file could be read only now, its own value may have replaced the new one.
    const isKept = this.file.save() && this.file.get(name) === text;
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
