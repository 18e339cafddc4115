import { basename } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { runtimeConfig } from '@/config/runtimeConfig';
import type { HostMessages, HostWindows } from '@/shell';
import { asWindow, FakeWindow } from '@test/support/fakeWindow';
import { LoadingOverlay, loadingPage } from './roomLaunchV1';

class Shown extends FakeWindow {
  show = vi.fn();
  setSkipTaskbar = vi.fn();
  isVisible = () => this.show.mock.calls.length > 0;
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function setUp() {
  const overlays: Shown[] = [];
  const windows: Partial<HostWindows> = { create: () => asWindow(overlays[overlays.push(new Shown()) - 1]) };
  const messages: Partial<HostMessages> = { on: () => () => {} };
  const launch = new LoadingOverlay(windows as HostWindows, messages as HostMessages, () => ({}));
  const cover = (hasPicture = true) => {
    const room = new Shown();
    launch.init({ remoteWin: asWindow(room), launchUrl: 'loading.html' });
    if (hasPicture) room.emit('ready-to-show');
    return { room, overlay: overlays.at(-1)! };
  };
  return { launch, cover };
}

test.for([
  [500, 500],
  [undefined, 5000],
] as const)('a room that has loaded after %s ms is uncovered after %s ms', async ([loaded, uncovered]) => {
  const { launch, cover } = setUp();
  const { room, overlay } = cover();
  if (loaded) setTimeout(() => launch.mianReady(), loaded);
  vi.advanceTimersByTime(uncovered - 1);
  expect([overlay.isDestroyed(), room.show.mock.calls.length]).toEqual([false, 0]);
  let draw = (): void => {};
  room.page.run = () => new Promise((done) => (draw = done));
  vi.advanceTimersByTime(1);
  // A window is white until its page is drawn, and its page is not drawn before it is shown.
  expect([overlay.isDestroyed(), room.show.mock.calls.length]).toEqual([false, 1]);
  draw();
  await vi.advanceTimersByTimeAsync(0);
  expect(overlay.isDestroyed()).toBe(true);
  expect(room.setSkipTaskbar).toHaveBeenCalledWith(false);
});

test('a loading page that is slower than its room does not cover it again, unless the room goes on loading', () => {
  const { launch, cover } = setUp();
  for (const isSlower of [false, true]) {
    const { room, overlay } = cover();
    if (isSlower) launch.mianReady();
    overlay.emit('ready-to-show');
    expect(overlay.isVisible()).toBe(!isSlower);
    room.page.emit('load-started');
    expect(overlay.isVisible()).toBe(true);
  }
});

test('a room without a picture stays covered until it has one', async () => {
  const { cover } = setUp();
  const { room, overlay } = cover(false);
  vi.advanceTimersByTime(10_000);
  expect([overlay.isDestroyed(), room.show.mock.calls.length]).toEqual([false, 0]);
  room.emit('ready-to-show');
  await vi.advanceTimersByTimeAsync(0);
  expect(overlay.isDestroyed()).toBe(true);
  expect(room.show).toHaveBeenCalled();
});

test('a room that loads in two steps stays covered until the second one has loaded, or takes too long', async () => {
  const { launch, cover } = setUp();
  for (const isSlow of [false, true]) {
    const { room, overlay } = cover();
    launch.mianReady();
    room.page.emit('load-started');
    await vi.advanceTimersByTimeAsync(4999);
    expect(overlay.isDestroyed()).toBe(false);
    if (isSlow) await vi.advanceTimersByTimeAsync(1);
    else launch.mianReady();
    await vi.advanceTimersByTimeAsync(0);
    expect(overlay.isDestroyed()).toBe(true);
  }
});

test('the overlay goes with its room, and its timers leave the next one alone', () => {
  const { launch, cover } = setUp();
  const first = cover(false);
  launch.mianReady();
  first.room.close();
  expect(first.overlay.isDestroyed()).toBe(true);
  vi.advanceTimersByTime(500);
  const second = cover();
  vi.advanceTimersByTime(4999);
  expect(second.overlay.isDestroyed()).toBe(false);
  expect(first.room.show).not.toHaveBeenCalled();
});

test.for([
  ['{"bizType":"3"}', 'goClassroomloadingVelk'],
  ['{"bizType":3}', 'goClassroomloading'],
  ['{', 'goClassroomloading'],
  [undefined, 'goClassroomloading'],
] as const)('the loading page of %s', ([bizLine, key]) => {
  expect(basename(loadingPage(bizLine))).toBe(basename(runtimeConfig[key]));
});
