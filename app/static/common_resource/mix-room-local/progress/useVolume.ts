/*
 * Handles the volume control: mute, a picked value and a drag. During a drag the new value is kept
 * apart and only shown; the player and the playback state get it at the end.
 */
import { computed, ref } from 'vue';
import type { Dragging } from '@kit/useDrag';
import { log } from './log';
import type { Bar } from './useBar';
import type { Playback } from './usePlayback';

export const LOUDEST = 100;

export function useVolume({ state, setVolume }: Playback, bar: Bar, drag: Dragging) {
  /** The volume during a drag. The player gets it only when the drag ends. */
  const dragged = ref<number>();
  const shown = computed(() => dragged.value ?? state.volume);
  let beforeMute = LOUDEST;

  return {
    shown,
    isDragged: computed(() => dragged.value !== undefined),
    toggleMute(): void {
      if (state.volume > 0) beforeMute = state.volume;
      setVolume(state.volume > 0 ? 0 : beforeMute);
    },
    pick(volume: number): void {
      log.info('调用设置音量方法 volume-line');
      setVolume(volume);
    },
    press(press: PointerEvent): void {
      const from = state.volume;
      bar.hold('volumeDrag');
      drag.begin(press, {
        move(_right, up) {
          // From 80, an up of 25 would give 105 and is ignored, so the last value in range stays.
          if (from + up >= 0 && from + up <= LOUDEST) dragged.value = from + up;
        },
        end() {
          // Must run before dragged is cleared, or shown would fall back to the old volume.
          setVolume(shown.value);
          dragged.value = undefined;
          bar.letGo('volumeDrag');
        },
      });
    },
  };
}
