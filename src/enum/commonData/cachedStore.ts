import { EmptyValueMap } from '../common';
import type { KeyValueStorage } from './commonStore';

/** Connects a page with the persistent store in the main process. */
export interface StorePort {
  /** Returns the values of the keys, undefined for absent ones. Waits for them, and includes all earlier writes. */
  read(keys: string[]): unknown[];
  /** Returns at once, without an answer. */
  write(key: string, value: unknown): void;
  /** Passes on the key of every write by others, in order with all other messages to this page. */
  onChange(listener: (key: string) => void): void;
}

export interface CachedStore extends KeyValueStorage {
  /** Has every value read again. Call this after any other synchronous call that may have changed the store. */
  forget(): void;
}

/**
 * The persistent store as a page sees it. A synchronous call takes milliseconds and a page reads hundreds of values, so
 * values stay in the page until somebody else writes them. These rules hold:
 * - The page sees its own writes at once. They reach the main process before anything that the page sends afterwards.
 * - The page sees a write by others as soon as the notice about it arrives. Notices keep their place among the messages
 *   to the page, so any other message about the write comes after its notice. Only code that runs without a pause can
 *   still read the old value.
 * - If two write the same key, the later write wins, in the page too: after a notice the page reads the value again.
 *
 * The `expected` keys are fetched together with the first value.
 */
export function createCachedStore(port: StorePort, expected: readonly string[] = []): CachedStore {
  const known = new Map<string, unknown>();
  const wanted = new Set(expected);

  const forget = (key: string): void => {
    if (known.delete(key)) wanted.add(key);
  };
  const fetch = (key: string): void => {
    const keys = [...wanted.add(key)];
    port.read(keys).forEach((value, index) => known.set(keys[index], value));
    wanted.clear();
  };
  port.onChange((key) => forget(wholeKey(key)));

  return {
    get(key) {
      if (key !== wholeKey(key)) return port.read([key])[0];
      if (!known.has(key)) fetch(key);
      const value = known.get(key);
      return typeof value === 'object' ? structuredClone(value) : value;
    },
    set(key, given) {
      // This is the form that the store will keep: JSON has no NaN, and a function in a list could not even be sent.
      const value = /object|number/.test(typeof given) ? (JSON.parse(JSON.stringify(given)) as unknown) : given;
      port.write(key, value);
      if (key !== wholeKey(key)) return forget(wholeKey(key));
      known.set(key, asReadBack(value));
      wanted.delete(key);
    },
    forget: () => [...known.keys()].forEach(forget),
  };
}

/** A key with a dot names a member of a record. For "appInfo.uid", this returns the key of the record, "appInfo". */
const wholeKey = (key: string): string => key.split('.', 1)[0];

function asReadBack(value: unknown): unknown {
  if (value === EmptyValueMap.UNDEFINED) return undefined;
  if (value === EmptyValueMap.NULL) return null;
  return value;
}
