/*
 * Holds the volume and hands each value given to `set` to the callback and to localStorage, where
 * the next start reads it. A drag changes the shown value first; a timer then commits it through
 * `set`, which muting uses as well.
 */
import { clamp } from 'lodash-es';
import { computed, ref } from 'vue';
import { useTimer } from '@kit/scope';
import { useDrag } from '@kit/useDrag';

const KEY = 'VOLUM_SIZE';
export const LOUDEST = 100;
const SET_MS = 300;

function stored(): number {
  const volume = parseInt(localStorage.getItem(KEY) ?? '', 10);
  // A stored 0 stays 0, so a muted player starts muted; a missing or unreadable entry gives 100.
  return Number.isNaN(volume) ? LOUDEST : clamp(volume, 0, LOUDEST);
}

export function useVolume(tell: (volume: number) => void) {
  const volume = ref(stored());
  /** The volume to return to after muting. */
  let prevVolume = 50;

  function set(value: number): void {
    volume.value = value;
    tell(value);
    localStorage.setItem(KEY, String(value));
  }

  const drag = useDrag();
  const setting = useTimer();
  /** The volume during a drag. The player gets it a moment later. */
  const dragged = ref<number>();
  const shown = computed(() => dragged.value ?? volume.value);

  function endDrag(): void {
    // Must come before the reset, or `shown` would fall back to the old volume.
    set(shown.value);
    dragged.value = undefined;
  }

  return {
    shown,
    isDragged: drag.isRunning,
    set,
    press(event: PointerEvent): void {
      const from = shown.value;
      drag.begin(event, {
        move(_right, up) {
          const value = Math.ceil(from + up);
          // A rise of 10 from 95 gives 105 and is dropped, not clamped.
          if (value < 0 || value > LOUDEST || (up === 0 && dragged.value === undefined)) return;
          dragged.value = value;
          setting.start(endDrag, SET_MS);
        },
        end: () => undefined,
      });
    },
    toggleMute(): void {
      const isMuted = volume.value === 0;
      if (!isMuted) prevVolume = volume.value;
      set(isMuted ? prevVolume : 0);
    },
    restore: (): void => void (volume.value = stored()),
  };
}

export type Volume = ReturnType<typeof useVolume>;
