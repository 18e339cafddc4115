// What all overlays share: timers that end with the overlay, and a close that happens only once.
import { onScopeDispose } from 'vue';
import { emitEvent } from '@kit/classroom/pageApi';
import { CommonUIEvent, type CommonUIType } from '@kit/overlays/names';

/** Tells the page's root to remove the overlay. */
export type HandlerClose = (componentName: string) => void;

export interface Overlay {
  /** The overlay has been closed or removed. Check this after every `await`. */
  readonly isOver: boolean;
  /** Runs a function later, unless the overlay has ended by then. Returns a function that cancels it. */
  after: (milliseconds: number, run: () => void) => () => void;
  /** Never resolves if the overlay ends meanwhile. */
  wait: (milliseconds: number) => Promise<void>;
  /** Sends a result to the opener. */
  confirm: (result: object) => void;
  /** Must be called in any case: the opener removes the view only after this. */
  close: () => void;
}

export function useOverlay(type: CommonUIType, componentName = '', handlerClose?: HandlerClose): Overlay {
  const timers = new Set<ReturnType<typeof setTimeout>>();
  let isOver = false;

  function end(): void {
    isOver = true;
    timers.forEach(clearTimeout);
  }
  onScopeDispose(end);

  function after(milliseconds: number, run: () => void): () => void {
    if (isOver) return () => {};
    const timer = setTimeout(() => {
      timers.delete(timer);
      run();
    }, milliseconds);
    timers.add(timer);
    return () => {
      timers.delete(timer);
      clearTimeout(timer);
    };
  }

  return {
    get isOver() {
      return isOver;
    },
    after,
    wait: (milliseconds) => new Promise((done) => after(milliseconds, done)),
    confirm: (result) => emitEvent(CommonUIEvent.onConfirmClick, { ...result, componentName, type }),
    close() {
      if (isOver) return;
      end();
      handlerClose?.(componentName);
      emitEvent(CommonUIEvent.onCloseClick, { componentName, type });
    },
  };
}
