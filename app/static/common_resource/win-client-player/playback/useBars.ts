// Decides when the bars are visible in full screen.
import { useListener, useTimer } from '@kit/scope';
import { ref } from 'vue';

const HIDE_MS = 2000;

export function useBars() {
  const progressHide = ref(false);
  const hiding = useTimer();
  let lastX: number | undefined;

  function hide(): void {
    progressHide.value = true;
    hiding.stop();
  }

  /** Shows the bars for a while, and as long as the pointer is on them. */
  function showAWhile({ target }: Event): void {
    progressHide.value = false;
    hiding.stop();
    if (!(target instanceof Element && target.closest('.bars'))) hiding.start(hide, HIDE_MS);
  }

  // A finger causes the first event while it drags, and the second one when it taps. The second one also comes repeatedly
  // while the mouse does not move.
  for (const name of ['pointermove', 'mousemove'] as const) {
    useListener(document, name, (event) => {
      if (event.clientX !== lastX) showAWhile(event);
      lastX = event.clientX;
    });
  }

  return { progressHide, hide, showAWhile };
}
