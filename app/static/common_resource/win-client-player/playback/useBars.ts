// When the bars are in sight over a video that fills the screen.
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

  /** They stay while the pointer is on them. */
  function showAWhile({ target }: Event): void {
    progressHide.value = false;
    hiding.stop();
    if (!(target instanceof Element && target.closest('.bars'))) hiding.start(hide, HIDE_MS);
  }

  // A pointer at rest is told of again and again.
  useListener(document, 'mousemove', (event) => {
    if (event.clientX !== lastX) showAWhile(event);
    lastX = event.clientX;
  });

  return { progressHide, hide, showAWhile };
}
