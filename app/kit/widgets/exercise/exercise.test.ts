// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type App, createApp, nextTick } from 'vue';
import { GLOBAL_VUE } from '../base/bus';
import { exerciseDialog, interactiveExercise } from '.';

/**
 * `more` is spread last, so a test record can override any default, even with null as for
 * `options` in record 4.
 */
const question = (startTime: number, endTime: number, more: object = {}) => ({
  ...{ startTime, endTime, options: 'A,B,C', answer: 'A', courseCredit: 1, errorRed: false, type: 0 },
  ...more,
});
/** Some services write numbers as text, and lists as records. */
const questions = {
  ...{ 1: question(5, 5), 2: question(-3, 4), 3: null },
  ...{ 4: question(1, 9, { options: null }), 5: question(1, 9, { answer: null }) },
  6: question(10, 20, { type: '0' }),
  7: question(15, 30, { type: '1', answer: 'B,C', options: 'A,B,<b>C</b>' }),
};

let app: App;
const lists = vi.fn();

// The timers are faked before the app is mounted, so that the card's clock starts on fake time.
// The listener for the list is also registered first, or it could miss the list. Advancing by 0 ms
// lets the promises of the stubbed request settle.
beforeEach(async () => {
  vi.useFakeTimers();
  // `errNo` is text here, while `loadCards` compares it with the number 0, so the answer has to be
  // converted on the way.
  vi.stubGlobal('fetch', async () => Response.json({ errNo: '0', data: { exerciseList: questions } }));
  GLOBAL_VUE.on('get_exam_list', lists);
  document.body.innerHTML = '<div id="js-player"><div class="video-area"></div></div>';
  app = createApp(interactiveExercise(), { duration: 100 });
  app.mount('.video-area');
  await vi.advanceTimersByTimeAsync(0);
});
// Unmounting comes first, while the fake timers that the app started can still be cleared.
afterEach(() => {
  app.unmount();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * Gives undefined if no element matches, so a missing card differs from an empty one.
 */
const text = (selector: string): string | undefined => document.querySelector(selector)?.textContent?.trim();
async function playAt(second: number): Promise<string | undefined> {
  GLOBAL_VUE.emit('update_chat_record', second);
  await nextTick();
  return text('.answer-card header b');
}
/**
 * Buttons are looked up anew for each name, since the click before may have changed the page. A
 * name without a button throws, which fails the test.
 */
async function click(...names: string[]): Promise<void> {
  for (const name of names) {
    const buttons = [...document.querySelectorAll('button')];
    buttons.find((one) => [one.textContent?.trim(), one.getAttribute('aria-label')].includes(name))!.click();
    await nextTick();
  }
}

test('the card of the stretch is on screen, the earlier one where two overlap', async () => {
  // Only records 6 and 7 are left: 1 ends as it starts, 2 starts below 0, 3 is null, and 4 and 5
  // lack options or an answer.
  expect(lists.mock.lastCall![0]).toHaveLength(2);
  const seen = [];
  // The cards cover 10 to 20 and 15 to 30. At 19 both match and the first is taken; at 20 it has
  // ended, since the end is excluded.
  for (const second of [4, 9, 10, 19, 20, 29, 30]) seen.push(await playAt(second));
  expect(seen).toEqual([undefined, undefined, '单选题', '单选题', '多选题', '多选题', undefined]);
});

test('an answer needs a choice; a closed card stays away until its stretch begins anew, with a fresh card', async () => {
  await playAt(12);
  await vi.advanceTimersByTimeAsync(3000);
  // The second click on A takes the choice back, so nothing is chosen when the card is submitted.
  await click('A', 'A', '提交');
  expect([text('.video-area .live-toast'), text('header span')]).toEqual(['不能提交，请完成作答！', '答题时间：00:03']);
  await click('B', 'A', '提交');
  expect(document.querySelector('[aria-label=回答正确]')).not.toBeNull();
  await click('关闭');
  // Second 13 belongs to the same card as 12, so the index does not change and the card stays
  // closed.
  expect([await playAt(13), document.querySelector('.result')]).toEqual([undefined, null]);
  // No card covers 40, so the index becomes -1, and the return to 12 counts as a new start.
  await playAt(40);
  expect([await playAt(12), text('header span'), document.querySelector('.cur')]).toEqual([
    '单选题',
    '答题时间：00:00',
    null,
  ]);
});

test('of several, all right ones have to be chosen; labels are text', async () => {
  await playAt(25);
  // The button is found by the literal text with its tags; rendered as markup, its text would be
  // just C.
  await click('<b>C</b>', 'B', '提交');
  expect(text('.result footer')).toBe('正确答案：BC');
});

test('a folded card keeps what was chosen', async () => {
  await playAt(12);
  await click('B', '收起答题卡');
  // The clock runs on while the card is folded: 61 seconds read 01:01.
  await vi.advanceTimersByTimeAsync(61_000);
  expect(text('.pill')).toMatch(/^01:01\s*答题卡$/);
  document.querySelector<HTMLElement>('.pill')!.click();
  await nextTick();
  expect([text('.cur'), document.querySelector('.minimized')]).toEqual(['B', null]);
});

test('over the progress bar a label points at the mark under the pointer, and goes', async () => {
  // The first card starts at 10, so 11 meets no mark.
  GLOBAL_VUE.emit('send_exam_info', 11);
  await nextTick();
  expect(text('.label')).toBeUndefined();
  GLOBAL_VUE.emit('send_exam_info', 10);
  await vi.advanceTimersByTimeAsync(999);
  expect(text('.label')).toBe('互动题');
  await vi.advanceTimersByTimeAsync(1);
  expect(text('.label')).toBeUndefined();
});

test('a notice counts down, and is closed by its owner alone', async () => {
  const confirmed = vi.fn();
  const notice = createApp(exerciseDialog(), { onConfirm: confirmed });
  notice.mount(document.body.appendChild(document.createElement('div')));
  expect(text('.exercise-dialog p')).toBe('3秒后自动关闭');
  await vi.advanceTimersByTimeAsync(9000);
  // After 9 seconds the count rests at 0, and `onConfirm` has not run: only the click calls it.
  expect([text('.exercise-dialog p'), confirmed.mock.calls.length]).toEqual(['0秒后自动关闭', 0]);
  await click('知道了');
  expect(confirmed).toHaveBeenCalledOnce();
  notice.unmount();
});
