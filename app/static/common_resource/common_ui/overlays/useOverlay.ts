// What all overlays do alike: they wait, and they end once.
import { onScopeDispose } from 'vue';
import { emitEvent } from '@kit/classroom/pageApi';
import { CommonUIEvent, type CommonUIType } from '@kit/overlays/names';

/** Has the page's root take the overlay away. */
export type HandlerClose = (componentName: string) => void;

export interface Overlay {
  /** It has been closed or taken away: look after everything that was awaited. */
  readonly isOver: boolean;
  /** Never runs when the overlay is over. Answers what cancels it. */
  after: (milliseconds: number, run: () => void) => () => void;
  /** Never ends when the overlay is over. */
  wait: (milliseconds: number) => Promise<void>;
  /** Hands a result to the opener. */
  confirm: (result: object) => void;
  /** Only upon this does the opener take the view off the class. */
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
