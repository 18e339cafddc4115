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
    toggleMute(): void {
      const isMuted = volume.value === 0;
      if (!isMuted) prevVolume = volume.value;
      set(isMuted ? prevVolume : 0);
    },
    restore: (): void => void (volume.value = stored()),
  };
}

export type Volume = ReturnType<typeof useVolume>;
