import { define } from './registry';

/** Returns a function from the share of the time, 0 to 1, to the share of the way. Takes the curve's two inner points. */
export function cubicBezier(...points: [x1: number, y1: number, x2: number, y2: number]) {
  const easing = `cubic-bezier(${points.join()})`;
  return (progress: number): number => {
    const effect = new KeyframeEffect(null, null, { duration: 1, easing, fill: 'both' });
    new Animation(effect).currentTime = progress;
    return effect.getComputedTiming().progress ?? progress;
  };
}

const ease = cubicBezier(0.25, 0.1, 0.25, 1);

function whole(value: unknown, otherwise: number): number {
  const number = parseInt(String(value), 10);
  return Number.isNaN(number) ? otherwise : number;
}

/**
 * Scrolls the host, or the page if there is no host. A target below 0 means the end. Some callers pass a callback as
 * `_done`, but it is never called.
 */
export function scrollTo(
  target: unknown,
  duration?: unknown,
  _done?: unknown,
  host?: Element | string | null,
  direction?: string,
): void {
  const found = typeof host === 'string' ? document.querySelector(host) : host;
  const element = found ?? document.scrollingElement ?? document.body;
  const offset = direction?.toLowerCase() === 'hor' ? 'scrollLeft' : 'scrollTop';
  const milliseconds = Math.abs(whole(duration, 400));
  const from = element[offset];
  const place = whole(target, 0);
  const to = place < 0 ? element.scrollHeight - element.clientHeight : place;

  const start = performance.now();
  function step(): void {
    const progress = milliseconds > 0 ? (performance.now() - start) / milliseconds : 2;
    element[offset] = progress > 1 ? to : from + (to - from) * ease(progress);
    if (progress <= 1) requestAnimationFrame(step);
  }
  step();
}

define('win-common:widget/common/scroll-to/scroll-to', () => scrollTo);
