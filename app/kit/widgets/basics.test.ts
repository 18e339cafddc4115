// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { log } from './base/console';
import { Bubble } from './bubble/Bubble';
import { loopHighLight, showCreditIcon } from './coin/coin';
import { hide, show, showCredit } from './toast/toast';

// The toasts, coins and bubbles run on timers, so each test moves a fake clock by hand instead of
// waiting.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  // The leftover timers must run while the fake clock and the page still exist. Only those already
  // pending are run, so an interval such as the one in `loopHighLight` cannot keep this going
  // forever.
  vi.runOnlyPendingTimers();
  vi.useRealTimers();
  document.body.replaceChildren();
  vi.restoreAllMocks();
});

const texts = (selector: string) => [...document.querySelectorAll(selector)].map((element) => element.textContent);

test('a toast in a container takes the place of the one before and of its time', () => {
  const container = document.body.appendChild(document.createElement('div'));
  show({ content: '<b>一</b><img src=x onerror="window.ran = true">', container, type: 2 });
  expect(container.innerHTML).not.toContain('onerror');
  vi.advanceTimersByTime(4000);
  show({ content: '二', container });
  expect(texts('.live-toast')).toEqual(['二']);
  // The first toast would have ended 5000 ms after its start, which is 1000 ms after the second
  // one appeared. That the second is still there after 4999 ms of its own shows that the old timer
  // no longer counts.
  vi.advanceTimersByTime(4999);
  expect(container.querySelector('.showZB:not(.showHF)')).not.toBeNull();
  vi.advanceTimersByTime(1);
  expect(container.querySelector('.showZB')).toBeNull();

  show({ content: '三' });
  show({ content: '四', duration: 1000 });
  vi.advanceTimersByTime(1000);
  // Without a container the toasts stand side by side in the body, each with its own time: after
  // 1000 ms only the fourth has gone.
  expect(texts('body > .showZB')).toEqual(['三']);
  hide();
  expect(texts('.showZB')).toEqual([]);
});

test('coins are praised only with a comment and a number, and shine until they are gone', () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  showCredit({}, '', 3);
  showCredit({}, '真棒', 0);
  expect(texts('.live-toast')).toEqual([]);
  showCredit({}, '真棒', 3);
  expect(texts('.live-toast')).toEqual(['真棒 x3']);
  const coin = document.querySelector('#toastIcon')!;
  vi.advanceTimersByTime(400);
  expect(coin.className).toContain('high-light');
  vi.advanceTimersByTime(1000);
  expect(coin.className).not.toContain('high-light');
  // 400 + 1000 + 2600 = 4000 ms, one full period of the shine, so the class is back.
  vi.advanceTimersByTime(2600);
  expect(coin.className).toContain('high-light');
  coin.remove();
  // The next turn of the interval finds the coin detached, and `find` then stops the loop. A timer
  // still counted here would mean that the loop outlives its coin.
  vi.advanceTimersByTime(4000);
  expect(vi.getTimerCount()).toBe(0);
});

test('a new coin stops the one that shone before', () => {
  const [first, second] = [0, 1].map(() => document.body.appendChild(document.createElement('p')));
  loopHighLight(first);
  showCreditIcon(second, 5);
  vi.advanceTimersByTime(1999);
  expect([second.textContent, document.querySelector('.shown')]).toEqual(['x5', null]);
  // The reveal comes at 2000 ms and starts the coin's loop, whose next shine is at 6000 ms = 1999
  // + 4001. The first element lost its class at 1000 ms, because `stop` leaves the `end` timer
  // alone.
  vi.advanceTimersByTime(4001);
  expect([first.className, second.querySelector('.shown + *, .high-light')?.tagName]).toEqual(['', 'I']);
});

test('a bubble stands above its host, further away in a playback', () => {
  const warning = vi.spyOn(console, 'warn').mockReturnValue();
  // Without a host the constructor builds no element, yet `show` must still work without throwing.
  new Bubble({ host: '#nobody' }).show();
  expect([warning.mock.calls, texts('.win-bubble')]).toEqual([[['invalid host']], []]);

  const host = document.body.appendChild(document.createElement('button'));
  // jsdom does no layout and would report zeros, so the place of the host is made up.
  const place = { top: 700, right: 900, width: 40 } as DOMRect;
  vi.spyOn(host, 'getBoundingClientRect').mockReturnValue(place);
  const [live, playback] = (['live', 'playback'] as const).map((type) => new Bubble({ host, type, text: type }));
  const bottoms = [...document.querySelectorAll<HTMLElement>('.win-bubble')].map(({ style }) => style.bottom);
  // In a window 768 pixels high this gives 768 - 700 + 13 = 81px for the live bubble and 97px for
  // the playback.
  expect(bottoms).toEqual([13, 29].map((gap) => `${window.innerHeight - 700 + gap}px`));
  live.show();
  playback.show();
  live.hide();
  expect(texts('.bubble-fade')).toEqual(['playback']);
  vi.advanceTimersByTime(3000);
  expect(texts('.bubble-fade')).toEqual([]);
});

test('the console shows no secrets, and the error where a value has no text', () => {
  const line = vi.spyOn(console, 'log').mockReturnValue();
  const endless: { self?: unknown } = {};
  // An object that contains itself makes `JSON.stringify` throw, and the line must then carry the
  // error's text in place of the value.
  endless.self = endless;
  log('Max', { token: 'abcdefgh', n: 1 }, undefined, endless);
  expect(line.mock.calls[0][0]).toMatch(/^"Max", \{"token":"\*\*\*","n":1\}, undefined, TypeError: .*circular/);
});
