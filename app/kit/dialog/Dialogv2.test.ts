// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PlayerDialog } from '@kit/widgets/dialog';
import { Dialogv2 } from './Dialogv2';

beforeEach(() => void vi.useFakeTimers());
// `part` takes the first match in the document, so a dialog left over from one test would be found
// by the next.
afterEach(() => {
  vi.useRealTimers();
  document.body.replaceChildren();
});

const part = (name: string) => document.querySelector<HTMLElement>(`.${name}`)!;
const isShown = (): boolean => part('quit-dialog-wrap').classList.contains('show');

test('it counts down, tells its owner once, closes, and counts afresh when shown again', () => {
  const closeCallback = vi.fn();
  const dialog = new Dialogv2({ type: 3, duration: 2, subContent: '还有<b>%d</b>秒', closeCallback });
  dialog.show();
  // This text lasts only until the next tick, which writes the message anew from the `subContent`
  // of the options.
  dialog.changeContent({ subContent: '等一等' });
  expect(part('subMsg').textContent).toBe('等一等');
  vi.advanceTimersByTime(1000);
  expect([part('second-color').textContent, isShown()]).toEqual(['1', true]);
  // The count reaches 0 after one more second. `hide` then stops the interval, so the other four
  // seconds add no second call.
  vi.advanceTimersByTime(5000);
  expect([part('subMsg').textContent, isShown(), closeCallback.mock.calls.length]).toEqual(['还有0秒', false, 1]);
  dialog.show();
  expect(part('subMsg').textContent).toBe('还有2秒');
});

// With 0 the first tick finds nothing left and closes. With -1 the count is neither above 0 nor
// equal to it, so no tick ever closes the dialog.
test.for([
  [0, false],
  [-1, true],
])('with a duration of %d it is still there after a second: %s', ([duration, stays]) => {
  new Dialogv2({ autoTime: true, duration: duration as number }).show();
  vi.advanceTimersByTime(1000);
  expect(isShown()).toBe(stays);
});

test('shown again, it has its buttons once and asks for its message anew; hidden, it takes no click', () => {
  const fn = vi.fn();
  let count = 0;
  const dialog = new Dialogv2({ mainContent: () => `${++count}<img onerror="x()">`, onBtn: [{ text: '好', fn }] });
  // The first 'hide' comes before anything is built and does nothing. The two shows call
  // `mainContent` twice, hence the 2, but build the elements once.
  for (const step of ['hide', 'show', 'hide', 'show'] as const) dialog[step]();
  expect(part('mainMsg').innerHTML).toBe('2<img>');
  expect([...document.querySelectorAll('a')].map(({ className }) => className)).toEqual(['btn-base go-relogin']);
  // A button's click runs only its `fn`, so the dialog stays open until the close mark is clicked.
  part('btn-base').click();
  expect(isShown()).toBe(true);
  part('icon-close').click();
  part('btn-base').click();
  expect([isShown(), fn.mock.calls.length]).toEqual([false, 1]);
});

test('an owner who hears the close mark decides whether it closes', () => {
  const closeCallback = vi.fn();
  new Dialogv2({ type: 4, content: '内容', closeCallback }).show();
  part('icon-close').click();
  expect([isShown(), closeCallback.mock.calls.length]).toEqual([true, 1]);
  // Type 4 hides the main part, and the message and the buttons are hidden because none were
  // given. `hide` is added last, so the first class is the element's own.
  expect([...document.querySelectorAll('.hide')].map(({ classList }) => classList[0])).toEqual([
    'mian-type',
    'subMsg',
    'btn-content',
  ]);
});

test('while it is open, the page behind hears no key but the release of one that was held before', () => {
  Element.prototype.checkVisibility = () => true;
  const heard: string[] = [];
  const hear = ({ type, code }: KeyboardEvent): void => void heard.push(`${type} ${code}`);
  // These listeners stand for the page behind. They sit on the document, so they hear whatever
  // bubbles up from the focused element.
  for (const name of ['keydown', 'keyup'] as const) document.addEventListener(name, hear);
  const press = (type: 'keydown' | 'keyup', code: string) =>
    document.activeElement!.dispatchEvent(new KeyboardEvent(type, { code, key: code, bubbles: true }));

  document.body.innerHTML = '<button>退出</button>';
  document.querySelector('button')!.focus();
  // The page has heard this key go down. Without its release it would take the key for held while
  // the dialog is open.
  press('keydown', 'ArrowLeft');
  const dialog = new Dialogv2({ mainContent: '退出？', onBtn: [{ text: '好' }] });
  dialog.show();
  expect(document.activeElement).toBe(part('quit-dialog'));
  press('keyup', 'ArrowLeft');
  // A click beside the box takes the focus away from it.
  for (const place of [part('btn-base'), part('quit-dialog')]) {
    place.focus();
    for (const type of ['keydown', 'keyup'] as const) press(type, 'Space');
    // Without focus on the box, keys are sent from the body, outside the dialog, and still must
    // not be heard.
    place.blur();
    for (const type of ['keydown', 'keyup'] as const) press(type, 'ArrowRight');
  }
  press('keydown', 'Escape');
  // The dialog has closed by now, yet the release of the key that closed it stays unheard too.
  press('keyup', 'Escape');
  expect([isShown(), document.activeElement!.textContent]).toEqual([false, '退出']);
  // Focus is back on the page's button, and a new key press is heard again.
  press('keydown', 'Space');
  expect(heard).toEqual(['keydown ArrowLeft', 'keyup ArrowLeft', 'keydown Space']);
});

test('in a player it lies over its container, and its owner does not hear the countdown end', () => {
  document.body.innerHTML = '<div class="video-area"></div>';
  const closeCallback = vi.fn();
  new PlayerDialog({ container: '.video-area', type: 3, duration: 1, subContent: '%d', closeCallback }).show();
  // The full duration is written at `show`, before the first tick. The player's dialog puts it in
  // an `i` tag, not a `span`.
  expect(document.querySelector('.video-area > .in-place.show i.second-color')?.textContent).toBe('1');
  vi.advanceTimersByTime(1000);
  expect([isShown(), closeCallback.mock.calls.length]).toEqual([false, 0]);
});
