import { onScopeDispose, ref } from 'vue';

/** Minutes and seconds. After an hour it begins anew. */
export const formatTime = (seconds: number): string =>
  [Math.floor(seconds / 60) % 60, seconds % 60].map((part) => String(part).padStart(2, '0')).join(':');

/** How long a pupil has been answering. */
export function useClock() {
  const text = ref('00:00');
  const start = Date.now();
  const timer = setInterval(() => (text.value = formatTime(Math.floor((Date.now() - start) / 1000))), 1000);
  const stop = (): void => clearInterval(timer);
  onScopeDispose(stop);
  return { text, stop };
}
