// Timers and listeners that end with the component that has created them.
import { onScopeDispose } from 'vue';

/** A single timer: starting it again cancels what was pending. */
export function useTimer() {
  let timer: number | undefined;
  const stop = (): void => clearTimeout(timer);
  onScopeDispose(stop);
  return {
    stop,
    start(work: () => void, ms: number): void {
      stop();
      timer = window.setTimeout(work, ms);
    },
  };
}

export function useListener<Name extends keyof DocumentEventMap>(
  target: Document | Window,
  name: Name,
  listener: (event: DocumentEventMap[Name]) => void,
): void {
  target.addEventListener(name, listener as EventListener);
  onScopeDispose(() => target.removeEventListener(name, listener as EventListener));
}
