/*
 * Checks the filters of `SignalFilter` one by one, with made-up lesson data in place of the shared
 * `commonData`. The tests build their own filters through `filterWith`, so remembered keys do not
 * leak between them. The notice listeners of `SignalManager` are static, however, and have to be
 * removed after use.
 */
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import type { SignalRecord } from '../types';
import { handleIgnoreSignal } from './ignoreRules';
import { type LessonData, SignalFilter } from './SignalFilter';
import { SignalManager } from './SignalManager';

// `void` matters: vitest runs a function returned by `beforeAll` as clean-up, and the spy is
// itself a function.
beforeAll(() => void vi.spyOn(console, 'log').mockImplementation(() => {}));

function filterWith(lesson: Partial<LessonData> = {}): SignalFilter {
  return new SignalFilter({
    getGeneralData: () => undefined,
    // `1_7` is the key built from the course and lesson ids below when `getGeneralData` names
    // none. Unknown keys give an empty text, as if nothing had been dealt with.
    getOperatedSignIds: (key) => ({ '1_7': '11,13', own: '12' })[key as string] ?? '',
    getCourseId: () => 1,
    getLessonId: () => 7,
    getInteractAnswerStatus: () => [],
    ...lesson,
  });
}

// An empty `to_lessonid` falls through to `lessonId`, which wins over `lesson_id`. With `isnm`,
// only the room list counts: lesson 8 passes if the list has 70, and lesson 7 fails without it.
test.each<[SignalRecord, boolean]>([
  [{ to_lessonid: 7 }, true],
  [{ lesson_id: '7' }, true],
  [{ to_lessonid: '', lessonId: 7, lesson_id: 8 }, true],
  [{ to_lessonid: 8, lessonId: 7 }, false],
  [{}, false],
  [{ isnm: true, to_roomids: [69, 70], to_lessonid: 8 }, true],
  [{ isnm: true, to_roomids: [69], to_lessonid: 7 }, false],
  [{ isnm: true, to_lessonid: 7 }, false],
  [{ isnm: true, to_roomids: 70 as never }, false],
])('%j is for lesson 7 in room 70: %s', (signal, passes) => {
  const kept = filterWith()._filterLessonId({ configLessonId: 7, configLiveRoomId: 70 }, [signal]);
  expect(kept).toEqual(passes ? [signal] : []);
});

test('a repeated signal passes once in a lecture, unless it is recovered or lacks a part of its key', () => {
  const filter = filterWith();
  const [whole, partial] = [
    { sig_uid: 1, time_produce: 5, trace_id: 't' },
    { sig_uid: 1, time_produce: 5 },
  ];
  // `whole` has the key `15t` and passes once. `partial` has no `trace_id`, so it has no key and
  // passes both times.
  expect(filter._LCSDataFilter([whole, partial, null, 'text', whole, partial])).toEqual([whole, partial, partial]);
  expect(filter._LCSDataFilter([whole], { from: 'recovery' })).toEqual([whole]);
  filter._stop();
  expect(filter._LCSDataFilter([whole])).toEqual([whole]);
});

test('message ids and the keys of channel 6 are remembered until the lecture ends', () => {
  const filter = filterWith();
  const note = { sig_v: 1, time_produce: 5, sig_uid: 1 };
  const older = { ...note, sig_v: 0 };
  expect(filter._filterMsgId([{ msg_id: 'a' }, {}, { msg_id: 'a' }, {}])).toEqual([{ msg_id: 'a' }, {}, {}]);
  // `older` shares the key `5_1` with `note` but passes twice, because only the new version is
  // checked.
  expect(filter._filterMsgIdV2([note, older, note, older])).toEqual([note, older, older]);
  filter._stop();
  expect([filter._filterMsgId([{ msg_id: 'a' }]), filter._filterMsgIdV2([note])]).toEqual([[{ msg_id: 'a' }], [note]]);
});

test.each([
  ['of the course and lesson', undefined, false, [1, 12]],
  ['under the key that the pages name', 'own', false, [1, 11, 13]],
  ['not in an AI room', undefined, true, [1, 11, 12, 13]],
])('signals that the pages have dealt with: %s', (_, key, isAI, left) => {
  const filter = filterWith({ getGeneralData: () => key });
  filter._bootstrap({ isAI });
  const kept = filter._filterOperatedSignal([1, 11, 12, 13].map((sig_id) => ({ sig_id })));
  // Signals that pass get their `sig_id` as `packId`. An AI room returns before that step, and
  // `toEqual` treats the missing field as undefined.
  expect(kept).toEqual(left.map((sig_id) => ({ sig_id, packId: isAI ? undefined : sig_id })));
});

test('an interaction that playbacks do not have is dropped, and the pupil is told', () => {
  const filter = filterWith({
    // Only the number 1 excludes an interaction, so the text `'1'` does not. The entry without an
    // id must not match signals that have none either.
    getInteractAnswerStatus: () => [
      { interactId: 1, excludeInPlayback: 1, interactType: '抢答' },
      { interactId: 2, excludeInPlayback: 1 },
      { interactId: 3, excludeInPlayback: '1' },
      { excludeInPlayback: 1 },
      null as never,
    ],
  });
  const notices: string[] = [];
  // Registered first, so that its exception would keep the notice from the second listener if
  // `notify` did not catch it.
  onTestFinished(SignalManager.onAction(() => JSON.parse('a page that fails') as never));
  onTestFinished(SignalManager.onAction((text) => notices.push(text)));
  const signals: SignalRecord[] = [
    ...[1, 2, 3, undefined].map((interactId) => ({ data: { interactId } })),
    {},
    { data: '' },
    { data: 'no JSON' },
  ];
  const restored = { data: '{"interactId":2}' };
  expect(filter._filterMsgIdByInteractId(signals)).toEqual(signals.slice(2));
  expect(filter._filterMsgIdByInteractId([restored])).toEqual([]);
  // One notice for each dropped signal: interactions 1 and 2, then 2 again from the JSON text.
  // Without an `interactType`, the general wording is used.
  const texts = ['抢答', '当前互动', '当前互动'].map((kind) => `回放暂不支持${kind}哦\n请在直播中参与`);
  expect(notices).toEqual(texts);
  filter._bootstrap({ isAI: true });
  expect(filter._filterMsgIdByInteractId(signals)).toEqual(signals);
});

// Ranges include both ends. A rule with a path looks at the value there and not at its own number:
// under 101, a signal 9 with type 2 is ignored, while a signal 101 without data stays. Values
// match by type too, so `'1'` does not match 1.
test.each<[blackList: object | undefined, SignalRecord, isIgnored: boolean]>([
  [undefined, { sig_no: 5 }, false],
  [{ 5: {} }, { sig_no: '5' }, true],
  [{ 0: {} }, { sig_no: 0 }, false],
  [{ '100-110': {} }, { sig_no: 100 }, true],
  [{ '100-110': {} }, { sig_no: 110 }, true],
  [{ '100-110': {} }, { sig_no: 111 }, false],
  [{ 101: { key: 'data/type', value: [1, 2] } }, { sig_no: 9, data: { type: 2 } }, true],
  [{ 101: { key: 'data/type', value: [1, 2] } }, { sig_no: 101 }, false],
  [{ 101: { key: 'data/type', value: '1' } }, { sig_no: 101, data: { type: 1 } }, false],
  [{ 101: { key: 'data/type', value: 0 } }, { sig_no: 101, data: { type: 0 } }, false],
  [{ 101: { key: 5, value: null } }, { sig_no: 101 }, false],
])('the black list %j and %j: ignored %s', (blackList, signal, isIgnored) => {
  const rules = filterWith()._getREPLAYRulesV2(blackList);
  expect(handleIgnoreSignal(rules, [signal])).toEqual(isIgnored ? [] : [signal]);
});
