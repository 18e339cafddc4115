import { onScopeDispose, ref } from 'vue';
import { examPage, showTestButton, testButton } from './host';

export type ExamView = 'before-exam' | 'in-exam' | 'after-exam';

const two = (number: number): string => String(Math.floor(number)).padStart(2, '0');

export const clockText = (seconds: number): string =>
  [seconds / 3600, (seconds / 60) % 60, seconds % 60].map(two).join(':');

/** How long the test has been running, here and on the page's button, until the result is shown. */
export function useTestClock(view: () => ExamView | undefined) {
  const examTime = ref('00:00:00');
  let timer: number | undefined;
  const stop = (): void => clearInterval(timer);
  onScopeDispose(stop);

  function label(): void {
    const button = testButton();
    if (!button) return;
    const isAnswering = view() === 'in-exam';
    button.textContent = isAnswering ? `测试已进行 ${examTime.value}` : '随堂测';
    button.classList.toggle('shake-horizontal', isAnswering && !examPage.LESSON_STATUS_DATA.examInfo.isShow);
  }

  /** `startTime` is in milliseconds of the server's time. A time in the future counts as now. */
  function start(startTime: number): void {
    const now = (): number => Date.now() + (examPage.timeOffset ?? 0);
    const from = Math.min(startTime || Infinity, now());
    showTestButton();
    stop();
    const tick = (): void => {
      examTime.value = clockText((now() - from) / 1000);
      label();
      if (view() === 'after-exam') stop();
    };
    timer = window.setInterval(tick, 1000);
    tick();
  }

  return { examTime, start };
}
