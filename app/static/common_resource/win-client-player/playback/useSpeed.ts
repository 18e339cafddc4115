import { ref } from 'vue';

const KEY = 'set_playSpeed';
const USUAL = '1.0X';
export const SPEEDS = ['2.0X', '1.5X', USUAL, '0.8X'] as const;

export function useSpeed(tell: (speed: string) => void) {
  const curSpeed = ref<string>(USUAL);
  return {
    curSpeed,
    set(speed: string): void {
      curSpeed.value = speed;
      tell(speed);
      localStorage.setItem(KEY, speed);
    },
    reset: (): void => void (curSpeed.value = USUAL),
    /** Only for a player that replaces a crashed one: it gets the last speed. A new page starts at the normal speed. */
    restore(): void {
      curSpeed.value = SPEEDS.find((speed) => speed === localStorage.getItem(KEY)) ?? USUAL;
    },
  };
}

export type Speed = ReturnType<typeof useSpeed>;
