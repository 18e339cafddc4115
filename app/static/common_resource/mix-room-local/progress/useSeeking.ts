// The three ways to choose a position: a click on the bar, a drag of its thumb, and the arrow keys.
import { clamp, debounce } from 'lodash-es';
import { onScopeDispose, ref } from 'vue';
import { useTimer } from '@kit/scope';
import type { Bar } from './useBar';
import type { Dragging } from '@kit/useDrag';
import type { Playback } from './usePlayback';

const TAP_SECONDS = 10;
/** A key that is down for this long counts as held. It then moves by a share of the lesson at each tick. */
const HOLD_MS = 1000;
const TICK_MS = 200;
const TICK_SHARE = 0.01;

export type Direction = 1 | -1;

export function useSeeking(playback: Playback, bar: Bar, drag: Dragging) {
  const { state } = playback;
  const isForward = ref(true);
  const ticker = useTimer();
  let key: { direction: Direction; since: number } | undefined;

  // The last of several quick calls must run too, because the bar already shows its position.
  const seekCalmly = debounce(playback.seek, 300, { leading: true });
  onScopeDispose(() => seekCalmly.cancel());

  function beginChoice(): void {
    state.progressLoading = true;
    bar.hold('seek');
  }

  function endChoice(seek: (position: number) => void): void {
    state.progressLoading = false;
    bar.letGo('seek');
    seek(state.currentDuration);
  }

  /** `share` is the clicked place as a share of the bar's width. */
  const click = debounce((share: number) => seekCalmly(Math.floor(clamp(share, 0, 1) * state.maxDuration)), 500, {
    leading: true,
    trailing: false,
  });

  /** A drag can only move back in the lesson. */
  function pressThumb(press: PointerEvent, barWidth: number): void {
    if (key) return;
    const from = state.currentDuration;
    beginChoice();
    drag.begin(press, {
      move(right) {
        const position = Math.floor(from + (right / barWidth) * state.maxDuration);
        if (!(position >= 0 && position <= state.currentDuration)) return;
        state.currentDuration = position;
        if (position < from) isForward.value = false;
      },
      end: () => endChoice(seekCalmly),
    });
  }

  const isHeld = (since: number): boolean => performance.now() - since >= HOLD_MS;

  function tick(): void {
    if (!key) return;
    const position = state.currentDuration + key.direction * TICK_SHARE * state.maxDuration;
    const isAtAnEnd = position <= 0 || position >= state.maxDuration;
    if (isAtAnEnd || isHeld(key.since)) state.currentDuration = clamp(position, 0, state.maxDuration);
    if (!isAtAnEnd) ticker.start(tick, TICK_MS);
  }

  function arrowDown(direction: Direction): void {
    if (state.progressLoading) return;
    key = { direction, since: performance.now() };
    isForward.value = direction > 0;
    beginChoice();
    ticker.start(tick, TICK_MS);
  }

  function arrowUp(): void {
    if (!key) return;
    const step = isHeld(key.since) ? 0 : key.direction * TAP_SECONDS;
    key = undefined;
    ticker.stop();
    state.currentDuration = clamp(state.currentDuration + step, 0, state.maxDuration);
    endChoice(playback.seek);
    bar.showAWhile();
  }

  return { isForward, click, pressThumb, arrowDown, arrowUp };
}

export type Seeking = ReturnType<typeof useSeeking>;
