import { write } from '../../render/pageConsole';

const watched: readonly unknown[] = ['SIGNAL_RESOURCE_INTERCEPT', 'AI_RESOURCE_READY'];

/** From three seconds on, shows what the room hears of its resources. */
export default function testLectureUpdate(): void {
  setTimeout(() => {
    void window.ZI2Dodeve!.invokeMethod!.lectureUpdate((message) => {
      if (watched.includes((message as { event?: unknown }).event)) write('lectureUpdate', message);
    });
  }, 3000);
}
