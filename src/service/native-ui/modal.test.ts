import { beforeAll, expect, test, vi } from 'vitest';
import { studentAppConfig } from '@/config/studentAppConfig';
import type { Sender } from '@/shell';
import { BrowserViewManager } from '@/common/application/windows/views/BrowserViewManager';
import { asWindow, FakePage, FakeWindow } from '@test/support/fakeWindow';
import { Dialogs } from './modal';

vi.mock('@/common/application/windows/pageScripts', () => ({ pageScripts: () => ({}) }));
beforeAll(() => studentAppConfig._bootstrap());

test('a dialog covers its window in each of its sizes', async () => {
  const window = new FakeWindow();
  const opener: Partial<Sender> = { window: asWindow(window), onGone: () => () => {} };
  await new Dialogs().create(opener as Sender, { msg: '还在吗？' }, undefined);
  const [dialog] = window.views();
  const whole = () => ({ x: 0, y: 0, width: window.size[0], height: window.size[1] });
  expect(dialog.bounds()).toEqual(whole());
  window.size = [400, 300];
  window.emit('resize');
  expect(dialog.bounds()).toEqual(whole());
});

test('a dialog that still loads takes no clicks, even if a view of the room comes up meanwhile', async () => {
  const window = new FakeWindow();
  let loaded = (): void => {};
  vi.spyOn(FakePage.prototype, 'loadFile').mockReturnValueOnce(new Promise((done) => (loaded = done)));
  const room = { browserViewManager: new BrowserViewManager(asWindow(window)) };
  const opener: Partial<Sender> = { window: asWindow(window), onGone: () => () => {} };
  const shown = new Dialogs().create(opener as Sender, { msg: '还在吗？' }, room);
  room.browserViewManager.emit('TopLevelChange');
  expect(window.views()).toHaveLength(0);
  loaded();
  await shown;
  const [dialog] = window.views();
  const view = window.createView();
  window.attach(view);
  room.browserViewManager.emit('TopLevelChange');
  expect(window.views().map(({ page }) => page.id)).toEqual([view.page.id, dialog.page.id]);
});
