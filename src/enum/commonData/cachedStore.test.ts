/*
 * Checks the cached store of a page against a small model of two processes. `Main` holds the
 * values, and `Page` is the port that the store talks to. Writes wait in the page until `arrive`,
 * and notices wait until `pause`, so each test decides in which order they cross. `calls` counts
 * the synchronous reads, which the cache is meant to spare.
 */
import { beforeEach, expect, test } from 'vitest';
import { createCachedStore, type CachedStore, type StorePort } from './cachedStore';

/** The store of the main process, with pages. A page gets its notices only when its code pauses. */
class Main {
  readonly values = new Map<string, unknown>();
  readonly pages: Page[] = [];

  write(key: string, value: unknown, writer?: Page): void {
    const [name, member] = key.split('.');
    // A key such as 'appInfo.uid' replaces one member in a new record. A whole value is cloned, as
    // if it had crossed between processes.
    this.values.set(name, member ? { ...(this.values.get(name) as object), [member]: value } : structuredClone(value));
    // The writer gets no notice of its own write. The others learn only the name before the dot,
    // never the value.
    for (const page of this.pages) if (page !== writer) page.notices.push(name);
  }
}

class Page implements StorePort {
  /**
   * Counts calls, not keys: one read of three keys adds 1.
   */
  calls = 0;
  notices: string[] = [];
  private written: [string, unknown][] = [];
  private listener: (key: string) => void = () => {};

  constructor(private readonly main: Main) {
    main.pages.push(this);
  }

  /** The page's writes reach the main process. */
  arrive(): void {
    for (const [key, value] of this.written.splice(0)) this.main.write(key, value, this);
  }
  /** The page's code pauses, and the page gets its notices. */
  pause(): void {
    this.arrive();
    for (const key of this.notices.splice(0)) this.listener(key);
  }

  read(keys: string[]): unknown[] {
    this.calls++;
    // The page's earlier writes reach the main process before a later synchronous read is
    // answered.
    this.arrive();
    return keys.map((key) => structuredClone(this.main.values.get(key)));
  }
  write(key: string, value: unknown): void {
    this.written.push([key, value]);
  }
  onChange(listener: (key: string) => void): void {
    this.listener = listener;
  }
}

let main: Main;
let page: Page;
let store: CachedStore;

beforeEach(() => {
  main = new Main();
  page = new Page(main);
  store = createCachedStore(page, ['a', 'b', 'absent']);
});

test('many reads cost one call, absent values included', () => {
  // Written after the store was created and without a pause, so the values can only come from a
  // read at the first `get`.
  main.write('a', 1);
  main.write('b', [2]);
  for (let round = 0; round < 100; round++) {
    expect([store.get('a'), store.get('b'), store.get('absent')]).toEqual([1, [2], undefined]);
  }
  expect(page.calls).toBe(1);
});

test('a page sees its own write at once, in the form in which the store keeps it', () => {
  const list = [1];
  store.set('a', list);
  // Neither the list passed in nor the list handed out may be the cached one, or the result would
  // be longer than [1].
  list.push(2);
  (store.get('a') as number[]).push(3);
  expect(store.get('a')).toEqual([1]);
  store.set('b', 'undefined');
  expect(store.get('b')).toBeUndefined();
  store.set('b', 'null');
  expect(store.get('b')).toBeNull();
  // Replaces the null of the step before, so that the next null can only stem from NaN.
  store.set('b', 'text');
  store.set('b', NaN);
  expect(store.get('b')).toBeNull();
  expect(page.calls).toBe(0);
});

test('a page sees a write by others after its notice, and reads all changed values with one call', () => {
  const other = createCachedStore(new Page(main));
  expect([store.get('a'), store.get('b')]).toEqual([undefined, undefined]);
  other.set('a', 'new');
  main.write('b', 'new');
  // `pages[1]` belongs to `other`. Its write has to arrive before the first page can get a notice
  // of it.
  main.pages[1].arrive();
  page.pause();
  expect([store.get('a'), store.get('b')]).toEqual(['new', 'new']);
  // One call for the first two reads, and one for both changed values.
  expect(page.calls).toBe(2);
});

test.each([
  { order: 'the page writes last', late: false, left: 'page' },
  { order: 'the main process writes last', late: true, left: 'main' },
])('of two writers the later one wins: $order', ({ late, left }) => {
  store.get('a');
  // The notice of this write is still waiting when the page writes. Hearing it later must not
  // bring 'main' back.
  if (!late) main.write('a', 'main');
  store.set('a', 'page');
  page.arrive();
  if (late) main.write('a', 'main');
  page.pause();
  expect(store.get('a')).toBe(left);
  expect(main.values.get('a')).toBe(left);
});

test('what another synchronous call has changed is read again', () => {
  store.get('a');
  main.write('a', 'changed by the call');
  // There was no pause, so the notice is still unheard, and `forget` alone must cause the new
  // read.
  store.forget();
  expect(store.get('a')).toBe('changed by the call');
});

test('a written member of a record shows in the record', () => {
  main.write('appInfo', { uid: 1, tel: '' });
  expect(store.get('appInfo')).toEqual({ uid: 1, tel: '' });
  // The record is already cached here, so the write of one member must show in it, with `tel`
  // kept.
  store.set('appInfo.uid', 2);
  expect(store.get('appInfo')).toEqual({ uid: 2, tel: '' });
});
