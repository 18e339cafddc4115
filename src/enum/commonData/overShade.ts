/** Gets the number of listeners that are left. */
type OverShadeListener = (left: number) => void;

/** Listeners for layers over the room. Each call of `overShadeEmiter` removes the last listener and calls it. */
export function overShadeViews() {
  const listeners: { name: string; fn: OverShadeListener }[] = [];
  return {
    addOverShadeListener: (name: string, fn: OverShadeListener): void => {
      if (!listeners.some((listener) => listener.name === name)) listeners.push({ name, fn });
    },
    overShadeEmiter: (): void => listeners.pop()?.fn(listeners.length),
  };
}
