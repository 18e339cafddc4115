const STEP_MS = 20;

const easeInOut = (share: number): number => (share < 0.5 ? 2 * share ** 2 : 1 - 2 * (1 - share) ** 2);

/** The next animation frame of each scrolling element. */
const frames = new WeakMap<Element, number>();

/** A new call for the same element ends the previous one where it is, without calling its `done`. */
export function smoothScrollTo(
  element: Element,
  target: number,
  duration = 300,
  axis: 'scrollTop' | 'scrollLeft' = 'scrollTop',
  done?: () => void,
): void {
  cancelAnimationFrame(frames.get(element) ?? 0);
  const start = element[axis];
  let time = 0;
  const step = (): void => {
    time += STEP_MS;
    element[axis] = start + (target - start) * easeInOut(Math.min(time / duration, 1));
    if (time < duration) frames.set(element, requestAnimationFrame(step));
    else done?.();
  };
  step();
}
