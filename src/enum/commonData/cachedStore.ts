import { EmptyValueMap } from '../common';
import type { KeyValueStorage } from './commonStore';

/** A page's way to the persistent store, which lies in the main process. */
export interface StorePort {
  /** The keys' values, undefined for absent ones. Answered before it returns, after all earlier writes of the page. */
  read(keys: string[]): unknown[];
  /** One way. */
  write(key: string, value: unknown): void;
  /** Tells the key of every write that others made, in order with all other messages to this page. */
  onChange(listener: (key: string) => void): void;
}

export interface CachedStore extends KeyValueStorage {
  /** Has every value read again. To be called after any other synchronous call that may have changed the store. */
  forget(): void;
}

/**
 * The persistent store as a page sees it. A synchronous call takes milliseconds and a page reads hundreds of values, so
 * values stay in the page until somebody else writes them. What holds:
 * - The page sees its own writes at once. The main process has them before anything that the page sends afterwards.
 * - A write of others is seen as soon as its notice is here. Notices keep their place among the messages to the page,
 *   so whatever message or answer tells the page of a write comes after the notice. Only code that runs on without a
 *   pause can read a value that has just been replaced.
 * - Of two writers the later one wins, here too: a notice only has the value read again.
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
      // As the store will keep it: JSON has no NaN, and a function in a list could not even be sent.
      const value = /object|number/.test(typeof given) ? (JSON.parse(JSON.stringify(given)) as unknown) : given;
      port.write(key, value);
      if (key !== wholeKey(key)) return forget(wholeKey(key));
      known.set(key, asReadBack(value));
      wanted.delete(key);
    },
    forget: () => [...known.keys()].forEach(forget),
  };
}

/** A key with a dot names a member of a record: of "appInfo.uid" the record is "appInfo". */
const wholeKey = (key: string): string => key.split('.', 1)[0];

function asReadBack(value: unknown): unknown {
  if (value === EmptyValueMap.UNDEFINED) return undefined;
  if (value === EmptyValueMap.NULL) return null;
  return value;
}
