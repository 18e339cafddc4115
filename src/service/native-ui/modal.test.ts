import { beforeAll, expect, test, vi } from 'vitest';
import { studentAppConfig } from '@/config/studentAppConfig';
import type { Sender } from '@/shell';
import { asWindow, FakeWindow } from '@test/support/fakeWindow';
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
