// Space plays and pauses, the arrows move through the lesson.
import { useListener } from '@kit/scope';
import { clamp } from 'lodash-es';
import type { Playback } from './usePlayback';

const SPACE_PAUSE_MS = 500;
const FIRST_STEP = 10;
const HELD_STEP = 15;

const directions: Partial<Record<string, 1 | -1>> = { ArrowLeft: -1, ArrowRight: 1 };

interface KeyActions {
  /** Returns true while an answer card uses the keys. */
  isBusy: () => boolean;
  onKey: (event: KeyboardEvent) => void;
}

export function useKeys(playback: Playback, { isBusy, onKey }: KeyActions): void {
  const { state } = playback;
  const held = new Set<string>();
  let spaceReleased = -Infinity;
  let arrowDowns = 0;

  function release(): void {
    held.clear();
    arrowDowns = 0;
  }

  useListener(document, 'keydown', (event) => {
    const { code, repeat, target } = event;
    // On a focused button, the space key presses that button.
    if (isBusy() || (target instanceof Element && target.closest('button, [role=button]') && code === 'Space')) return;
    held.add(code);
    if (held.size > 1) return;
    onKey(event);
    if (code === 'Space' && !repeat && performance.now() - spaceReleased >= SPACE_PAUSE_MS) playback.playVideo();
    const direction = directions[code];
    if (!direction) return;
    const step = ++arrowDowns === 1 ? FIRST_STEP : HELD_STEP;
    playback.seek(clamp(state.seek + direction * step, 0, state.maxDuration));
  });

  useListener(document, 'keyup', ({ code }) => {
    held.clear();
    if (code === 'Space') spaceReleased = performance.now();
    if (directions[code]) arrowDowns = 0;
  });

  // If the key is released in another window, this page gets no event.
  useListener(window, 'blur', release);
}
