// @vitest-environment jsdom
import { mountPage } from '@test/support/homePages';
import { expect, test, vi } from 'vitest';

vi.spyOn(console, 'error').mockReturnValue();
vi.spyOn(console, 'log').mockReturnValue();
/**
 * Loaded only after the spies are set, because conf.ts logs an error during its import when
 * KCefClient is missing. A static import would run before them.
 */
const { default: AppRoot } = await import('./AppRoot.vue');
const { router } = await import('../router');

test('the application also runs outside the client, for a pupil who may have lessons on disk', async () => {
  vi.stubGlobal('requestIdleCallback', (callback: () => void) => setTimeout(callback));
  localStorage.setItem('win_student_userInfo', '{"uid":7}');
  await router.push('/program');
  const { pass, text } = await mountPage(AppRoot, {}, router);
  // Reaches LIST_AFTER_MS, when the read-ahead calls requestIdleCallback.
  await pass(2000);
  expect(text('nav')).toContain('学习');
});
