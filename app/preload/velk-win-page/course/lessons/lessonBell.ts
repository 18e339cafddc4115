// Loads a page again when one of its lessons begins, so that a pupil who waits for the lesson can go in. The page also
// loads when another day begins, since it tells which day is today.
import { onActivated, onDeactivated } from 'vue';
import { useTimer } from '@kit/scope';
import { schoolTime } from '../../shell/api/schoolTime';
import { conf } from '../../shell/conf';
import { midnightAfter } from './dates';

/** The lessons of a whole school begin in the same second, but its pupils must not all ask in that second. */
const SPREAD_MS = 5000;

/** A timer stands still while the computer sleeps, so it is never longer than this. */
const LONGEST_TIMER_MS = 20_000;

/** A load that has failed is repeated after this time or up to twice as long. Its cause may have hit the whole school. */
const AGAIN_MS = 60_000;

/**
 * `load` runs some seconds after the next lesson or day has begun, and again until it has succeeded. Call the returned
 * function after each successful load, also if the page has made it for another reason, with the times at which the
 * lessons begin, and with what `performance.now` said before the request.
 */
export function useLessonBell(load: () => unknown) {
  const timer = useTimer();
  let isShown = true;
  onActivated(() => (isShown = true));
  onDeactivated(() => (isShown = false));

  function waitForNext(starts: readonly number[], since: number): void {
    const next = Math.min(midnightAfter(since), ...starts.filter((start) => start > since));
    const due = next + Math.random() * SPREAD_MS;
    let hasAsked = false;

    function look(): void {
      // A hidden page loads by itself when it is seen again. A laptop that was closed over night wakes before its network
      // does.
      const canLoad = isShown && document.visibilityState === 'visible' && navigator.onLine;
      const left = canLoad ? due - schoolTime() : LONGEST_TIMER_MS;
      if (left > 0) return timer.start(look, Math.min(left, LONGEST_TIMER_MS));
      // If the load succeeds, the page waits for the next lesson instead.
      timer.start(look, AGAIN_MS * (1 + Math.random()));
      // The school may have moved its services since the client was started.
      if (hasAsked) conf.KCefClient.invokeMethod('RefreshCloudRules');
      hasAsked = true;
      load();
    }
    look();
  }
  waitForNext([], schoolTime());

  return (starts: readonly number[], askedAt: number): void =>
    waitForNext(starts, schoolTime() - (performance.now() - askedAt));
}
