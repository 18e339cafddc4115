/*
 * Checks how service addresses are built, how signals are read from nested JSON, and how long
 * texts are shortened for the log. Much of the input is broken on purpose: the readers must skip
 * what they cannot use, keep the rest and not throw.
 */
import { expect, test, vi } from 'vitest';
import { secrets, secretsIn } from '@test/support/secrets';
import { formatMsgList, getScsOrigin, getWsUrl, msgListStructure, parseDeepData, parseNoteDeepData } from './lcs-util';
import { excerpt } from './log';

/**
 * Keeps the log off the screen and lets a test count its lines.
 */
const printed = vi.spyOn(console, 'log').mockImplementation(() => {});

test.each([
  [{ scsPathDomain: 'httpd.test', noteUrl: 'https://b.test/x' }, 'https://httpd.test'],
  [{ scsPathDomain: 'http://a.test', noteUrl: 'https://b.test/x' }, 'http://a.test'],
  [{ noteUrl: 'https://b.test:8/x', idcTag: 'ALI' }, 'https://b.test:8'],
  [{ idcTag: 'TX-ALI' }, 'https://lcs-ali.korvani.test'],
  [{}, 'https://lcs-tx.korvani.test'],
])('paths of %o lie at %s', (centre, origin) => {
  expect(getScsOrigin(centre)).toBe(origin);
});

test('addresses stay as they are, paths get the origin, and the token is added unchanged', () => {
  const centre = { wsHost: 'a', wsPort: 1, wssHost: 'b', wssPort: 2, scsPathDomain: 'c', scsUrl: 'http://d/pull' };
  expect(getWsUrl({ ...centre, messageUrl: '/m' }, 'x+y=')).toEqual({
    scsUrl: 'http://d/pull',
    messageUrl: 'https://c/m',
    wsUrl: 'ws://a:1/elive?secsign=x+y=',
    wssUrl: 'wss://b:2/elive?secsign=x+y=',
  });
  // A missing `messageUrl` stays empty instead of becoming the bare origin.
  expect(getWsUrl(centre, '').messageUrl).toBe('');
});

/**
 * The ids lie under two layers of JSON text, and may themselves be a third.
 */
const restoreItem = (ids: unknown) => ({
  msg_data: JSON.stringify({ data: JSON.stringify({ interact_contain_id: ids }) }),
});

test.each([
  [
    [restoreItem('[1,2]'), restoreItem([3])],
    [1, 2],
  ],
  [[restoreItem(['a'])], ['a']],
  [{ 1: restoreItem({ 0: 'a', 2: 'b' }) }, ['a', 'b']],
  [[restoreItem([0, null, 1])], [0, 1]],
  [[restoreItem('[1,')], []],
  [[{ msg_data: '{' }], []],
  [undefined, []],
])('restore reply %# names the containers %j', (list, ids) => {
  expect(formatMsgList(list).interact_contain_id).toEqual(ids);
});

test('a signal may have plain text as its data', () => {
  expect(parseDeepData('{"sig_no":1,"data":"hello"}')).toEqual({ sig_no: 1, data: 'hello' });
});

test('items that are no signals cause one log line per frame, and the other items are kept', () => {
  // `String` throws on the fourth item, because its `toString` is no function.
  const items = ['{', '{', null, { sig_uid: { toString: 1 } }, { sig_no: 1 }];
  printed.mockClear();
  expect(msgListStructure(items)).toEqual([{ sig_no: 1 }]);
  // Some services write lists as records.
  expect(msgListStructure({ ...items })).toEqual([{ sig_no: 1 }]);
  // The index serves as `signal_id`, so the unreadable items 0 to 3 keep their ids but have no
  // record.
  const notes = parseNoteDeepData(items.map((msg_data, signal_id) => ({ signal_id, msg_data })));
  expect(notes.map(({ record }) => record?.sig_id)).toEqual([undefined, undefined, undefined, undefined, 4]);
  // One line for each of the three calls, though each met four bad items.
  expect(printed).toHaveBeenCalledTimes(3);
});

test('a long text is not cut in the middle of a secret', () => {
  // The token starts at 475 + 13 = 488, so a cut at 500 before masking would leave up to 12 of its
  // characters readable.
  const text = `${' '.repeat(475)}{"connSign":"${secrets.token}"}${' '.repeat(9000)}`;
  expect(excerpt(text)).toContain('"connSign":"***"');
  expect(secretsIn(excerpt(text))).toEqual([]);
});
