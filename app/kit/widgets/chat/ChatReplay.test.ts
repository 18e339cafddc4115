// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { api } from '../base/api';
import { ChatReplay } from './ChatReplay';

/**
 * Each message has its own second as its text, so the tests can read the shown list back as plain
 * numbers.
 */
const said = (...seconds: unknown[]) => seconds.map((videoTime) => ({ videoTime, content: `${String(videoTime)}` }));

/** `minutes` has the answers by the requested second. Requests for other seconds fail. */
function replay(minutes: Record<number, unknown>) {
  const asked: unknown[] = [];
  const ask = async ({ params }: { params?: { playTime?: number } }) => {
    asked.push(params);
    const data = minutes[params!.playTime!];
    // The throw becomes a rejected promise, which `load` turns into a minute that is still not
    // there.
    if (data === undefined) throw new Error('no answer');
    return { data: { errNo: 0, data } };
  };
  const chat = new ChatReplay({ lessonId: '12', courseId: '3' }, ask as unknown as typeof api);
  return { chat, asked, shown: () => chat.shown.map(({ content }) => Number(content)) };
}

// `playAt` shows what lies after the last shown second, up to the current one. From 5 back to 2
// the step is negative, so the range restarts at 1 and both messages of second 2 come again. From
// 2 to 30 the step of 28 exceeds 5, so only second 30 itself is shown.
test.for<[what: string, played: number[], shown: number[]]>([
  ['each message comes at its second', [1, 2, 3, 4], [2, 2, 4]],
  ['at double speed none is left out', [1, 3, 5], [2, 2, 4, 5]],
  ['a video that is loaded again repeats nothing', [2, 4, 4, 5], [2, 2, 4, 5]],
  ['after a jump back the older ones follow below', [5, 2], [5, 2, 2]],
  ['after a jump ahead those between stay out', [2, 30], [2, 2, 30]],
])('%s', async ([, played, expected]) => {
  const { chat, shown } = replay({
    0: { dataList: { 1: { time: 0, msgList: [null, ...said(2, 2, 4, 5, '6', 30)] } } },
  });
  await chat.load(0);
  for (const second of played) chat.playAt(second);
  expect(shown()).toEqual(expected);
});

test('what was said while a slow answer was on its way is shown as soon as it has come', async () => {
  const { chat, shown } = replay({ 0: { dataList: [{ time: 0, msgList: said(0, 1, 8, 9, 10) }] } });
  // Playing starts at second 1, so the message of second 0 stays out. Until the minute is there,
  // `playAt` does not move its last shown second, and at 9 it catches up on everything after 0.
  for (let second = 1; second <= 8; second++) chat.playAt(second);
  await chat.load(0);
  chat.playAt(9);
  expect(shown()).toEqual([1, 8, 9]);
});

test('a minute is asked for until it is there, and each new one leaves the last ten messages', async () => {
  const eleven = said(...Array.from({ length: 11 }, (_, n) => n));
  const answers: Record<number, unknown> = { 0: { dataList: [{ time: 0, msgList: eleven }] }, 60: null, 61: {} };
  // The answer itself says to which minute it belongs.
  answers[62] = { dataList: [{ time: 60, msgList: said(60, 61, 63) }] };
  const { chat, asked, shown } = replay(answers);
  await chat.load(0);
  for (let second = 0; second <= 10; second++) chat.playAt(second);
  // Second 60 opens a new minute, and the eleven messages are cut to ten, which drops message 0.
  // The answers for 60 and 61 hold no minute, the one for 62 does, and so 63 shows 60, 61 and 63
  // without a request.
  for (const second of [59, 60, 61, 62, 63]) {
    chat.playAt(second);
    // Lets the promises of the request settle before the next second is played.
    await new Promise(setImmediate);
  }
  expect(asked).toEqual([0, 60, 61, 62].map((playTime) => ({ lessonId: '12', courseId: '3', playTime })));
  expect(shown()).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 60, 61, 63]);
  // A minute that is seen for the second time is already loaded.
  expect(chat.playAt(5)).toBe(false);
  expect(shown()).toEqual([4, 5, 6, 7, 8, 9, 10, 60, 61, 63, 5]);
});
