import { isObject } from '@/utils/kinds';
import { COMMONDATA_CACHE_PREFIX, defaultValue } from './defaultData';

/** Keeps the entries. This is either the persistent store itself, or a page's cached view of it. */
export interface KeyValueStorage {
  get(key: string): unknown;
  set(key: string, value: unknown): void;
}

/** Reads and writes the lesson's data by the names of its entries. */
export class CommonStore {
  constructor(readonly storage: KeyValueStorage) {}

  getLocalData(key: string): unknown {
    const stored = this.storage.get(COMMONDATA_CACHE_PREFIX + key);
    if (stored === undefined) return Object.hasOwn(defaultValue, key) ? structuredClone(defaultValue[key]) : undefined;
    return typeof stored === 'string' ? parsed(stored) : stored;
  }

  /** Records are kept as JSON text, everything else as it is. */
  setLocalData(key: string, value: unknown): void {
    this.storage.set(COMMONDATA_CACHE_PREFIX + key, isObject(value) ? JSON.stringify(value) : value);
  }

  /** @offered */
  formatterStringifyData(data: unknown): string {
    return formatterStringifyData(data);
  }
}

/** Returns the value as text, and "" for an empty value. */
export function formatterStringifyData(data: unknown): string {
  if (!data) return '';
  return typeof data === 'string' ? data : JSON.stringify(data);
}

function parsed(text: string): unknown {
  try {
    const value: unknown = JSON.parse(text);
    // A number cannot hold an id with so many digits, and would turn it into another id.
    return Number.isInteger(value) && !Number.isSafeInteger(value) ? text : value;
  } catch {
    return text;
  }
}
