// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { dropStrayClicks } from './doubleClicks';

dropStrayClicks();

let heard: string[];
/** Buttons of 100 x 40 pixels, each at its own place. */
let place: Record<string, { x: number; y: number }>;

beforeEach(() => {
  heard = [];
  place = { back: { x: 0, y: 0 }, below: { x: 0, y: 0 }, next: { x: 100, y: 0 }, card: { x: 0, y: 0 } };
  document.body.innerHTML = `<button id="back"><i></i>返回</button><button id="below"></button>
    <button id="next"></button><div id="card" role="group"><button id="inner"></button></div>`;
  for (const [id, { x, y }] of Object.entries(place)) {
    document.getElementById(id)!.getBoundingClientRect = () => new DOMRect(x, y, 100, 40);
  }
  document.body.onclick = ({ target }) => void heard.push((target as Element).closest('[id]')!.id);
});

/** The window can move under the mouse. `at` is a place in the window, and `moved` how far the window has moved. */
function click(selector: string, detail: number, at = { x: 50, y: 20 }, moved = 0): void {
  const [clientX, clientY] = [at.x - moved, at.y];
  const where = { detail, clientX, clientY, screenX: at.x + 300, screenY: at.y + 200, bubbles: true, cancelable: true };
  const target = document.querySelector(selector)!;
  target.dispatchEvent(new MouseEvent('mousedown', where));
  target.dispatchEvent(new MouseEvent('click', where));
}

it('drops the rest of a double click that hits what lies below, even after the window has moved', () => {
  click('#back', 1);
  click('#below', 2);
  click('#below', 3);
  click('#below', 1);
  click('#back', 2, undefined, 200);
  expect(heard).toEqual(['back', 'below']);
});

it('counts fast clicks on one button, on its neighbour, and on a button in what was hit first', () => {
  click('#back i', 1);
  click('#back', 2);
  click('#next', 2, { x: 110, y: 20 });
  click('#card', 1);
  click('#inner', 2);
  expect(heard).toEqual(['back', 'back', 'next', 'card', 'inner']);
});

it('drops the rest of a double click that began in another page', () => {
  click('#next', 1);
  vi.spyOn(Event.prototype, 'timeStamp', 'get').mockReturnValue(Infinity);
  click('#below', 2);
  expect(heard).toEqual(['next']);
  vi.restoreAllMocks();
});
