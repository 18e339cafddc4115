/*
 * Writes small signal files in the three formats, reads them back through `SignalStore`, and
 * checks what can be found by time or by interaction and what is left of unreadable files. Every
 * `read` overwrites the same file, which works because the store has parsed the whole text before
 * it is returned.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test, vi } from 'vitest';
import { host } from '@/shell';
import { SIGNAL_FILE, SignalStore, type SignalStoreDataMode } from './SignalStore';

beforeAll(() => void vi.spyOn(console, 'log').mockImplementation(() => {}));

function read(lines: (string | object)[], mode?: SignalStoreDataMode): SignalStore {
  const file = join(host.app.settings.dataDir!, SIGNAL_FILE);
  // The CRLF leaves a carriage return on all lines but the last after the split at "\n", and the
  // trailing blank lines must be trimmed away.
  writeFileSync(
    file,
    `${lines.map((line) => (typeof line === 'string' ? line : JSON.stringify(line))).join('\r\n')}\n\n`,
  );
  return SignalStore.read(file, mode);
}

const [a, b, c] = [1, 2, 3].map((id) => ({ sig_no: id, data: { interactId: id, text: '{好}' } }));
const plain = (time: number, signal: object): string => `${time}\t${JSON.stringify(signal)}`;
const single = (time_produce: number, signal_data: object) => ({ time_produce, signal_data });

test.each([
  [1, [plain(10, a), plain(20, b), plain(10, c)], { startTime: 10, data: c }],
  [2, [{ version: '2' }, single(10, a), single(20, b), single(10, c)], single(10, c)],
])('version %i: a later line with the same time takes the place of the earlier', (version, lines, origin) => {
  const store = read(lines);
  expect(store.signalVersion).toBe(version);
  // `c` takes over the key 10 in the place `a` had in the map, so it comes before `b`. The range
  // leaves out its end, 20, while the recovery includes it.
  expect([store.getSignalsByTimeRange(10, 20), store.getRecoverSignalsByTime(20)]).toEqual([[c], [c, b]]);
  expect([store.getAllOriginSignals()[0], store.getSignalByInteractID(10)]).toEqual([origin, null]);
});

test('version 3: signals are found by their interaction, whole lines by their time', () => {
  // The entry without an interaction is skipped. The key '5' stays text while lookups convert to a
  // number, so that signal is listed but not found.
  const list = [b, { sig_no: 4 }, { data: { interactId: '5' } }];
  const lines = [
    { ...single(10, a), signal_type: 0 },
    { time_produce: 20, signal_type: 1, signal_list: list },
  ];
  const store = read([{ version: 3 }, ...lines], 'interactID');
  expect([1, '2', '5'].map((id) => store.getSignalByInteractID(id))).toEqual([a, b, undefined]);
  expect(store.getAllOriginSignals()).toEqual([a, b, list[2]]);
  expect(read([{ version: 3 }, ...lines]).getSignalsByTimeRange(0, 30)).toEqual(lines);
});

// In the first case the signal at 10 is already stored when the next line throws, but the list of
// times is filled only after the last line.
test.each([
  ['a broken line', [{ version: 2 }, single(10, a), '{"time_pro']],
  ['a version line in version 1', [{ version: 1 }, plain(10, a)]],
  ['an unknown version', [{ version: 4 }, single(10, a)]],
  ['nothing in it', []],
])('a file with %s has nothing to play', (_, lines) => {
  const store = read(lines);
  expect([store.getAllSignals(), store.getSignalsByTimeRange(0, Infinity)]).toEqual([[], []]);
});

test('a missing file has nothing to play', () => {
  expect(SignalStore.read(join(host.app.settings.dataDir!, 'missing')).getAllSignals()).toEqual([]);
});
