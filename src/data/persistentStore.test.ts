/*
 * Tests `LocalData` on real files in a temporary folder: how values are encoded and addressed,
 * what happens when the file is damaged, unreadable or cannot be replaced, and how changes are
 * announced. Many tests compare what the store answers with what `content` parses from the disk,
 * because a change can be in the store before it is in the file. A second `LocalData` on the same
 * path plays the next run of the client.
 */
import { spawn } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'esbuild';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { LocalData } from './persistentStore';

/** While `code` is set, reading any file fails with it. */
const trouble = vi.hoisted(() => ({ code: '' }));
// This call is moved above the imports, so `trouble` has to come from `vi.hoisted` to exist by
// then. `content` reads through the replacement too, so a test must clear `code` before it looks
// at the disk.
vi.mock('node:fs', async (original) => {
  const fs = await original<{ readFileSync: typeof readFileSync }>();
  const read = (...args: Parameters<typeof fs.readFileSync>) => {
    if (trouble.code) throw Object.assign(new Error(trouble.code), { code: trouble.code });
    return fs.readFileSync(...args);
  };
  return { ...fs, readFileSync: read };
});

let folder: string;
let path: string;
const content = () => JSON.parse(readFileSync(path, 'utf8')) as Record<string, unknown>;

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => undefined);
  folder = mkdtempSync(join(tmpdir(), 'store-'));
  // The folder "user data" does not exist yet, and the first write has to create it.
  path = join(folder, 'user data', 'config.json');
});
afterEach(async () => {
  vi.restoreAllMocks();
  // A store may still be writing its copy. `rmSync` would not notice files that appear while it deletes.
  await rm(folder, { recursive: true, force: true, maxRetries: 5 });
});

describe('values', () => {
  // The columns are the value given, the value a second store reads, and what stands in the file.
  // As null is written as the text "null", that text itself also comes back as null.
  it.each([
    ['no value', undefined, undefined, 'undefined'],
    ['null', null, null, 'null'],
    ['the text "null"', 'null', null, 'null'],
    ['a text', '12', '12', '12'],
    ['false', false, false, false],
    ['a record', { a: [1, { b: '课' }] }, { a: [1, { b: '课' }] }, { a: [1, { b: '课' }] }],
  ])('keeps %s', (_name, value, read, stored) => {
    expect(new LocalData(path).set('key', value)).toBe(true);
    expect(content()).toEqual({ key: stored });
    expect(new LocalData(path).get('key')).toEqual(read);
  });

  it('names members by dots', () => {
    const store = new LocalData(path);
    store.set('GRAY_CONFIG', { plqApmSwitchEle: 1, list: ['a', 'b'] });
    store.set('GRAY_CONFIG.ENABLE_AI', false);
    store.set('appInfo.uid', 7);
    store.set('GRAY_CONFIG.none', undefined);
    // Deleting a place in a list closes the gap: ['a', 'b'] becomes ['b'].
    store.del('GRAY_CONFIG.list.0');
    store.del('GRAY_CONFIG.missing');
    expect(content()).toEqual({
      GRAY_CONFIG: { plqApmSwitchEle: 1, ENABLE_AI: false, none: 'undefined', list: ['b'] },
      appInfo: { uid: 7 },
    });
    expect(store.get('appInfo.uid')).toBe(7);
    expect(store.get('GRAY_CONFIG.none')).toBeUndefined();
    // The way ends at the number 7, which has no members, so the answer is undefined and not an
    // error.
    expect(store.get('appInfo.uid.deeper')).toBeUndefined();
    expect(store.get('appInfo.toString')).toBeUndefined();
    store.reset(['appInfo', 'GRAY_CONFIG.list']);
    expect(Object.keys(content())).toEqual(['GRAY_CONFIG']);
  });

  // The first three keys contain a name that leads to a prototype. The last two fail in
  // `withMember`: a list of one element accepts only the places 0 and 1.
  it.each(['__proto__', '__proto__.x', 'a.constructor.prototype.x', 'list.4294967294', 'list.length'])(
    'refuses the key "%s"',
    (key) => {
      const store = new LocalData(path);
      store.set('list', ['a']);
      expect(store.set(key, 1)).toBe(false);
      expect(content()).toEqual({ list: ['a'] });
      expect(({} as Record<string, unknown>).x).toBeUndefined();
    },
  );

  it('hands out copies', () => {
    const store = new LocalData(path);
    const record = { uid: 1 };
    store.set('appInfo', record);
    // This changes only the caller's record, since `set` has kept an encoded copy. The next line
    // changes only the clone that `get` returned.
    record.uid = 2;
    store.get<{ uid: number }>('appInfo')!.uid = 3;
    expect(store.get('appInfo')).toEqual({ uid: 1 });
  });

  it('shares what nobody can change, also when a member is replaced', () => {
    new LocalData(path).set('lessons', { 7: { 1: { title: '课' }, 2: { title: 'art' } } });
    const store = new LocalData(path);
    const before = store.view<Record<string, Record<string, { title: string }>>>('lessons')!;
    // The value is frozen, and modules run in strict mode, so the assignment throws instead of
    // being ignored.
    expect(() => (before[7][1].title = 'mine')).toThrow(TypeError);
    // Only a list of names can address a lesson whose name contains a dot.
    store.set(['lessons', '7', 'a.b'], { title: 'maths' });
    store.del('lessons.7.2');
    expect(before[7]).toEqual({ 1: { title: '课' }, 2: { title: 'art' } });
    // The same object, not an equal one: a change copies only the records on the way to the
    // changed member.
    expect(store.view(['lessons', '7', '1'])).toBe(before[7][1]);
    expect(content()).toEqual({ lessons: { 7: { 1: { title: '课' }, 'a.b': { title: 'maths' } } } });
  });
});

describe('the file', () => {
  it('is put aside when it does not parse', () => {
    mkdirSync(join(folder, 'user data'));
    writeFileSync(path, '{"appInfo": {"uid"');
    const store = new LocalData(path);
    expect(store.get('appInfo')).toBeUndefined();
    store.set('a', 1);
    const aside = readdirSync(join(folder, 'user data')).filter((name) => name.endsWith('.damaged'));
    expect(aside).toHaveLength(1);
    expect(readFileSync(join(folder, 'user data', aside[0] ?? ''), 'utf8')).toBe('{"appInfo": {"uid"');
    expect(content()).toEqual({ a: 1 });
  });

  it.each([
    ['zeros', (size: number) => writeFileSync(path, Buffer.alloc(size))],
    ['no file', () => rmSync(path)],
  ])('costs nothing when a power cut leaves %s: a flushed copy takes its place', async (_, cut) => {
    const store = new LocalData(path);
    store.set('appInfo.uid', 7);
    store.set('lessons', ['maths']);
    // The copy is written after `set` has returned, so the test waits for it in real time, for up
    // to ten seconds.
    await vi.waitFor(() => expect(readFileSync(`${path}.copy`, 'utf8')).toContain('maths'), 10_000);
    const before = content();
    cut(readFileSync(path).length);
    const next = new LocalData(path);
    expect(next.get('lessons')).toEqual(['maths']);
    next.set('a', 1);
    expect(content()).toEqual({ ...before, a: 1 });
  });

  describe('that cannot be read for a while', () => {
    const intact = { lessons: { 7: { 1: 'maths' } }, folder: '/chosen', startTime: 1, old: 1 };
    let store: LocalData;
    beforeEach(() => {
      vi.useFakeTimers();
      new LocalData(path).set('old', 1);
      writeFileSync(path, JSON.stringify(intact));
      // The file is not read until a value is needed, so trouble that begins after this line still
      // hits the first read.
      store = new LocalData(path);
      trouble.code = 'EMFILE';
    });
    afterEach(() => {
      trouble.code = '';
      vi.useRealTimers();
    });

    it('stays where it is, and whoever has missed its values is told later', () => {
      const told: string[] = [];
      store.onChange((name) => told.push(name));
      expect(store.get('lessons')).toBeUndefined();
      trouble.code = '';
      expect(store.get('lessons')).toEqual(intact.lessons);
      // The listener hears only of `lessons`, the one name that was asked for in vain, and only
      // once the timer has run.
      vi.advanceTimersByTime(2000);
      expect(told).toEqual(['lessons']);
      expect(readdirSync(join(folder, 'user data'))).toEqual(['config.json']);
    });

    it('is not written over, and later gets the changes, except those made because its values were missing', () => {
      // The first two changes need no old value, so they are applied later. The third builds on
      // lessons that could not be read, and keeping it would erase lesson 1, so it is dropped.
      const answers = [store.set('startTime', 2), store.del('old'), store.set('lessons.7.2', 'art')];
      expect(answers).toEqual([false, false, false]);
      store.set('new', store.get('new') ?? 1);
      // The file turns out to have a folder, so "/chosen" wins over this default. It has no value
      // for `new`, so the 1 above stays.
      store.set('folder', store.get('folder') ?? '/default');
      vi.advanceTimersByTime(5000);
      expect(store.get('startTime')).toBe(2);
      trouble.code = '';
      // The file is readable again, but no timer has run yet, so nothing has been written.
      expect(content()).toEqual(intact);
      vi.advanceTimersByTime(2000);
      expect(content()).toEqual({ lessons: intact.lessons, folder: '/chosen', startTime: 2, new: 1 });
    });

    it('keeps its value when the trouble ends between a read and a write', () => {
      const lessons = store.get('lessons') ?? {};
      trouble.code = '';
      // The empty record stems from the failed read. The file's own lessons replace it, and the
      // answer is false because the given value was not kept.
      expect(store.set('lessons', lessons)).toBe(false);
      expect(content()).toEqual(intact);
    });
  });

  it('is written later if it cannot be written now', () => {
    vi.useFakeTimers();
    try {
      const store = new LocalData(path);
      store.set('a', 1);
      // A folder of the store's name cannot be replaced by a file.
      rmSync(path);
      mkdirSync(join(path, 'x'), { recursive: true });
      expect(store.set('b', 2)).toBe(false);
      // The value is no longer new to the store, but it is still not in the file, so the answer
      // must be false again.
      expect(store.set('b', 2)).toBe(false);
      expect(store.get('b')).toBe(2);
      rmSync(path, { recursive: true });
      vi.advanceTimersByTime(2000);
      expect(content()).toEqual({ a: 1, b: 2 });
      expect(readdirSync(join(folder, 'user data'))).toEqual(['config.json']);
    } finally {
      vi.useRealTimers();
    }
  });

  it('gets changes that can wait some seconds later, with the next change that cannot, or at the end', () => {
    vi.useFakeTimers();
    try {
      const store = new LocalData(path);
      const soon = (key: string, value: number) => store.soon(() => store.set(key, value));
      store.set('a', 1);
      for (const value of [1, 2, 3]) soon('b', value);
      // The store answers with the waiting 3 at once. Setting `a` to the value it already has in
      // the file causes no write, so `b` goes on waiting.
      expect([store.get('b'), store.set('a', 1)]).toEqual([3, true]);
      expect(content()).toEqual({ a: 1 });
      vi.advanceTimersByTime(5000);
      expect(content()).toEqual({ a: 1, b: 3 });
      soon('b', 4);
      // The value equals the waiting one, yet true promises that it is in the file, so this call
      // has to write.
      expect(store.set('b', 4)).toBe(true);
      expect(content()).toEqual({ a: 1, b: 4 });
      soon('b', 5);
      store._close();
      expect(content()).toEqual({ a: 1, b: 5 });
    } finally {
      vi.useRealTimers();
    }
  });

  it('holds every confirmed write after a kill', async () => {
    const program = join(folder, 'writer.cjs');
    // Plain Node cannot resolve the "@" paths of the sources, so the program is bundled first.
    await build({
      stdin: {
        contents: `
          import { LocalData } from '@/data/persistentStore';
          const store = new LocalData(${JSON.stringify(path)});
          store.set('ballast', 'x'.repeat(300_000));
          for (let n = 1; ; n++) if (store.set('lesson.' + (n % 5), n)) require('node:fs').writeSync(1, n + ' ');`,
        resolveDir: process.cwd(),
      },
      bundle: true,
      platform: 'node',
      format: 'cjs',
      outfile: program,
    });
    const writer = spawn(process.execPath, [program]);
    let answered = '';
    const ended = new Promise((resolve) => writer.on('close', resolve));
    writer.stdout.on('data', (data: Buffer) => {
      answered += data.toString();
      // SIGKILL leaves the program no chance to finish anything. The numbers up to 99 take 288
      // characters, so by now it has confirmed about 277 writes.
      if (answered.length > 1000) writer.kill('SIGKILL');
    });
    await ended;
    const last = Number(answered.trim().split(' ').at(-1));
    // The numbers rotate through five members, so the largest one is the latest write. It may
    // exceed `last`, because the kill can come after a write and before its report.
    const kept = Math.max(...Object.values(new LocalData(path).get<Record<string, number>>('lesson')!));
    expect(last).toBeGreaterThan(100);
    expect(kept).toBeGreaterThanOrEqual(last);
    expect(readdirSync(join(folder, 'user data'))).toEqual(['config.json']);
    // This test bundles and starts a program of its own.
  }, 60_000);
});

describe('changes', () => {
  it('are announced once, by the name of the top member, when the value is there', () => {
    const store = new LocalData(path);
    const told: unknown[] = [];
    // This listener comes first and throws, which must not keep the next one from being called.
    store.onChange(() => {
      throw new Error('a listener of its own');
    });
    const stop = store.onChange((name) => told.push([name, store.get(name)]));
    store.set('appInfo.uid', 1);
    // The same value again is no change, so nobody is told.
    store.set('appInfo.uid', 1);
    // The names are gathered until the work ends: `a` is set twice but told once, with its last
    // value 2, and before `b` because it was set first.
    store.together(() => {
      store.set('a', 1);
      store.set('b', 1);
      store.set('a', 2);
      expect(told).toHaveLength(1);
    });
    stop();
    store.del('a');
    expect(told).toEqual([
      ['appInfo', { uid: 1 }],
      ['a', 2],
      ['b', 1],
    ]);
  });

  it('that were made before an error are kept too', () => {
    const store = new LocalData(path);
    const broken = () =>
      store.together(() => {
        store.set('a', 1);
        throw new Error('no');
      });
    expect(broken).toThrow('no');
    expect(content()).toEqual({ a: 1 });
    // The error must not leave the store gathering, or this change would be confirmed without
    // being written.
    expect(store.set('b', 1)).toBe(true);
    expect(content()).toEqual({ a: 1, b: 1 });
  });
});
