import { clamp } from 'lodash-es';
import { ref } from 'vue';

const KEY = 'VOLUM_SIZE';
export const LOUDEST = 100;

function stored(): number {
  const volume = parseInt(localStorage.getItem(KEY) ?? '', 10);
  return Number.isNaN(volume) ? LOUDEST : clamp(volume, 0, LOUDEST);
}

export function useVolume(tell: (volume: number) => void) {
  const volume = ref(stored());
  /** What comes back after muting. */
  let prevVolume = 50;

  function set(value: number): void {
    volume.value = value;
    tell(value);
    localStorage.setItem(KEY, String(value));
  }

  return {
    volume,
    set,
    /** The pupil has chosen it with the knob. */
    setByKnob(value: number): void {
      if (value > 0) prevVolume = value;
      set(value);
    },
    toggleMute: (): void => set(volume.value > 0 ? 0 : prevVolume),
    restore: (): void => void (volume.value = stored()),
  };
}

export type Volume = ReturnType<typeof useVolume>;
