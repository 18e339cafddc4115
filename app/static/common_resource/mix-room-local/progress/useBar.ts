// Decides when the bar is visible.
import { ref } from 'vue';
import { useTimer } from '@kit/scope';
import { throttle } from '@kit/throttle';
import { log } from './log';

const AUTO_HIDE_MS = 3000;
const AFTER_LEAVE_MS = 2000;
const POINTER_MS = 1000;

type Holder = 'seek' | 'speed' | 'volume' | 'volumeDrag';

export function useBar() {
  const isShown = ref(true);
  const hiding = useTimer();
  /** While this is not empty, the bar stays visible wherever the pointer goes. */
  const holders = new Set<Holder>();

  function show(): void {
    isShown.value = true;
    hiding.stop();
  }

  // Does nothing while the bar is held, and letGo starts no countdown either. After a hold, the
  // bar hides only after showAWhile or another pointer leave.
  function hideAfter(ms: number): void {
    if (holders.size > 0) return;
    hiding.start(() => {
      log.info('realy hide 进度条');
      isShown.value = false;
    }, ms);
  }

  function pointerLeft(): void {
    log.info('trigger hide 进度条');
    hideAfter(AFTER_LEAVE_MS);
  }

  // Move and leave get a throttle each, so a move just before a leave cannot swallow it.
  function ofPointer(react: () => void): () => void {
    const throttled = throttle(react, undefined, POINTER_MS);
    return () => {
      if (holders.size === 0) throttled();
    };
  }

  return {
    isShown,
    onPointerMove: ofPointer(show),
    onPointerLeave: ofPointer(pointerLeft),
    showAWhile: (): void => {
      show();
      hideAfter(AUTO_HIDE_MS);
    },
    hold(holder: Holder): void {
      holders.add(holder);
      // Also stops a countdown that is already running. Its callback does not look at the holders
      // and would hide the bar in spite of the hold.
      show();
    },
    letGo: (holder: Holder): void => void holders.delete(holder),
  };
}

export type Bar = ReturnType<typeof useBar>;
