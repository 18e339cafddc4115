import { formatMinSec } from '@kit/formatMinSec';
import { onScopeDispose, ref } from 'vue';

/** How long a pupil has been answering. After an hour the clock starts again at 0. */
export function useClock() {
  const text = ref('00:00');
  const start = Date.now();
  const timer = setInterval(() => (text.value = formatMinSec(((Date.now() - start) / 1000) % 3600)), 1000);
  const stop = (): void => clearInterval(timer);
  onScopeDispose(stop);
  return { text, stop };
}
