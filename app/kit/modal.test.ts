// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { openModal } from './modal';

Element.prototype.checkVisibility = () => true;

test.each<[string, boolean, KeyboardEventInit?]>([
  ['<textarea></textarea><input type="checkbox">', true],
  ['<textarea></textarea>', false, { isComposing: true }],
  ['<textarea></textarea>', false, { keyCode: 229 }],
  ['<textarea>some words</textarea>', false],
  ['<input value="123456">', false],
  ['<p contenteditable>some words</p>', false],
])('Escape closes a dialog with %s: %s', (content, closes, how) => {
  const [box, close] = [document.createElement('div'), vi.fn()];
  box.innerHTML = content;
  document.body.append(box);
  const release = openModal(box, close);
  box.firstElementChild!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, ...how }));
  expect(close).toHaveBeenCalledTimes(Number(closes));
  release();
});
