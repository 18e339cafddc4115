// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import type { Shell } from './shell';

test('a page that has left the full screen before anybody hears of it is told of as any other', async () => {
  const heard: unknown[] = [];
  vi.stubGlobal('shellToHost', (text: string) => heard.push(JSON.parse(text)));
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(false);
  const request = { createWebRequestInterceptor: () => new EventTarget() };
  vi.spyOn(document, 'createElement').mockImplementation((name) =>
    Object.assign(document.createElementNS('http://www.w3.org/1999/xhtml', name), { request }),
  );
  await import('./shell');
  const { shell } = globalThis as unknown as { shell: Shell };
  shell.add('page-1', '', null, true, ['school.test'], 'about:blank');
  const allow = vi.fn();
  const asking = { permission: 'fullscreen', origin: 'https://school.test', request: { allow } };
  document.querySelector('controlledframe')!.dispatchEvent(Object.assign(new Event('permissionrequest'), asking));
  expect(allow).toHaveBeenCalledOnce();

  heard.length = 0;
  // One for its beginning and one for its end, both when all is over.
  for (let count = 0; count < 2; count++) document.dispatchEvent(new Event('fullscreenchange'));
  expect(heard).toEqual([
    ['fullscreen', 'page-1'],
    ['fullscreen', ''],
    ['fullscreen', ''],
  ]);
});
