// @vitest-environment jsdom
import { expect, onTestFinished, test, vi } from 'vitest';
import { createApp, h, nextTick, shallowRef } from 'vue';
import { type CachedLesson, CacheStatus } from '../lessons';
import type { LessonCache } from './lessonCache';
import UnfinishedLesson from './UnfinishedLesson.vue';

test('the speed shows only while something arrives', async () => {
  // Timers are faked before the mount, so that those the component starts follow the test's clock.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const at = (progress: string) =>
    ({ id: '1', progress, speed: '44K', cacheStatus: CacheStatus.downloading }) as CachedLesson;
  // A shallow ref notices only a new object in `value`, so each step replaces the whole lesson.
  const lesson = shallowRef(at('50%'));
  const props = { cache: {} as LessonCache, manageStatus: false, ticked: 'none' as const };
  const app = createApp(() => h(UnfinishedLesson, { ...props, lesson: lesson.value }));
  const page = document.createElement('div');
  app.mount(page);
  onTestFinished(() => app.unmount());
  const seen: boolean[] = [];
  const look = () => seen.push(page.textContent.includes('44K/s'));
  look();
  // The lesson still holds "44K" after these 15 seconds without progress, yet the speed must be
  // gone.
  await vi.advanceTimersByTimeAsync(15_000);
  look();
  // Only the progress differs, so that alone must bring the speed back.
  lesson.value = at('51%');
  await nextTick();
  look();
  expect(seen).toEqual([true, false, true]);
});
