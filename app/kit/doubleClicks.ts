// Children double-click everything. If the first click closes a dialog or opens another page, the second one would hit
// whatever appears in its place.

/** A click on a part of such an element is meant for the whole element. */
const WHOLE = 'a, button, input, select, textarea, label, [role], [tabindex]';

/** No system lets the two halves of a double click be further apart. */
const LONGEST_GAP_MS = 1000;

const meant = (target: EventTarget | null): Element | null =>
  target instanceof Element ? (target.closest(WHOLE) ?? target) : null;

interface Press {
  element: Element;
  /** On the screen, because the window may move under the mouse. */
  place: { left: number; top: number; right: number; bottom: number };
}

/** The press with which the latest series of clicks has begun. Undefined if that was in another page. */
let first: Press | undefined;
let lastPressAt = -Infinity;

function press({ detail, target, timeStamp, clientX, clientY, screenX, screenY }: MouseEvent): void {
  const isFirst = detail < 2;
  if (isFirst || timeStamp - lastPressAt > LONGEST_GAP_MS) first = undefined;
  lastPressAt = timeStamp;
  const element = meant(target);
  if (!isFirst || !element) return;
  const { left, top, right, bottom } = element.getBoundingClientRect();
  const [x, y] = [screenX - clientX, screenY - clientY];
  first = { element, place: { left: left + x, top: top + y, right: right + x, bottom: bottom + y } };
}

/**
 * Fingers type fast on neighbouring keys, which the browser counts as double clicks, too. But then the second tap is not
 * in the place that the first one has hit.
 */
function isStray({ detail, target, screenX, screenY }: MouseEvent): boolean {
  if (detail < 2) return false;
  if (!first) return true;
  const { element, place } = first;
  if (element.contains(meant(target))) return false;
  return screenX >= place.left && screenX <= place.right && screenY >= place.top && screenY <= place.bottom;
}

/** From now on, the second half of a double click counts only for the element that the first half has hit. */
export function dropStrayClicks(): void {
  addEventListener('mousedown', press, true);
  const drop = (event: MouseEvent): void => {
    if (!isStray(event)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  addEventListener('click', drop, true);
}
