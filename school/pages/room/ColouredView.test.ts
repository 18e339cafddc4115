// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { createApp, nextTick } from 'vue';
import type { Words } from './talk';

test('a view shows what the room says as text, and answers under its own name', async () => {
  // The stub and the query are in place before the view is imported, so it finds both even if it
  // reads them while loading.
  const bus = { on: vi.fn<(name: string, hear: (words: Words) => void) => void>(), emit: vi.fn() };
  vi.stubGlobal('ZI2Dodeve', { invokeEmitOn: bus });
  history.replaceState(null, '', '?name=画面');
  const page = document.createElement('div');
  createApp((await import('./ColouredView.vue')).default).mount(page);

  // Calling the view's own listener plays the room's part. Tags that survive in `textContent` were
  // not parsed as markup.
  const [[, hear]] = bus.on.mock.calls;
  hear({ from: '教室', text: '<b>你好</b>' });
  await nextTick();
  expect(page.textContent).toContain('教室说：<b>你好</b>');
  page.querySelector('button')?.click();
  expect(bus.emit).toHaveBeenCalledWith('say', { from: '画面', text: '收到！' }, 'parent');
});
