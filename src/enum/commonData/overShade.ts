/** Told how many listeners are left after it. */
type OverShadeListener = (left: number) => void;

/** Listeners of the layers over the room, the last one first. They live in memory, with their page. */
export function overShadeViews() {
  const listeners: { name: string; fn: OverShadeListener }[] = [];
  return {
    addOverShadeListener: (name: string, fn: OverShadeListener): void => {
      if (!listeners.some((listener) => listener.name === name)) listeners.push({ name, fn });
    },
    overShadeEmiter: (): void => listeners.pop()?.fn(listeners.length),
  };
}
