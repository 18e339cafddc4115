const STEP_MS = 20;

/** How long a target that can move is followed once it is reached. Long lists are built only then. */
const FOLLOW_MS = 100;

const easeInOut = (share: number): number => (share < 0.5 ? 2 * share ** 2 : 1 - 2 * (1 - share) ** 2);

/** The next animation frame of each scrolling element. */
const frames = new WeakMap<Element, number>();

/** A new call for the same element ends the previous one where it is, without calling its `done`. */
export function smoothScrollTo(
  element: Element,
  target: number | (() => number),
  duration = 300,
  axis: 'scrollTop' | 'scrollLeft' = 'scrollTop',
  done?: () => void,
): void {
  cancelAnimationFrame(frames.get(element) ?? 0);
  const start = element[axis];
  const end = typeof target === 'number' ? duration : duration + FOLLOW_MS;
  let time = 0;
  let present: number | undefined;
  const step = (): void => {
    time += STEP_MS;
    const before = present;
    present = typeof target === 'number' ? target : target();
    // After the arrival only the target's own moves count, so that a person can scroll on at once.
    if (time < duration + STEP_MS || present !== before) {
      element[axis] = start + (present - start) * easeInOut(Math.min(time / duration, 1));
    }
    if (time < end) frames.set(element, requestAnimationFrame(step));
    else done?.();
  };
  step();
}
