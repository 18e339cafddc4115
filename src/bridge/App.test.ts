import { expect, test, vi } from 'vitest';
import { App, AppEvent } from '.';

test('hooks are called for their events from the start on, in the order of their registration', () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const heard: unknown[] = [];
  const config = {
    setup: () => heard.push('setup'),
    loggedIn: () => heard.push('first'),
    onReady: () => heard.push('no'),
  };
  const app = new App(config);
  AppEvent.emit('APP_USER_LOGGED_IN', { uid: 1 });
  app.start();
  app.setup(() => heard.push('too late'));
  app.loggedIn(({ uid }) => heard.push(uid));
  app.locked(() => heard.push('locked'));
  AppEvent.emit('APP_READY', { type: 'ready', preventDefault() {} });
  AppEvent.emit('APP_LOCK_SCREEN', true);
  AppEvent.emit('APP_USER_LOGGED_IN', { uid: 2 });
  expect(heard).toEqual(['setup', 'first', 2]);
});
