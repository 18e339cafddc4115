// @vitest-environment jsdom
// Covers waits that are too long for a road. The video element here loads nothing, and raises events on demand.
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { StreamPlayer } from './StreamPlayer';

let video: HTMLVideoElement;
let player: StreamPlayer;
let heard: string[];
const play = vi.fn(async () => {});
const raise = (...names: string[]): void => names.forEach((name) => video.dispatchEvent(new Event(name)));

beforeEach(() => {
  vi.useFakeTimers();
  video = Object.assign(document.createElement('video'), {
    load: vi.fn(),
    play: play.mockClear(),
    pause: vi.fn(),
    requestVideoFrameCallback: vi.fn(),
    cancelVideoFrameCallback: vi.fn(),
  });
  vi.spyOn(document, 'createElement').mockReturnValue(video);
  heard = [];
  player = new StreamPlayer();
  for (const name of ['onPrepared', 'onInterrupted', 'onError'] as const) player.on(name, () => heard.push(name));
  player.pullAndPlay(1, { cdn_url_list: ['https://one.test/', 'https://two.test/'] });
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test('a silent address is soon given up for the next, and the last one for an error', () => {
  vi.advanceTimersByTime(10_000);
  expect([video.src, heard]).toEqual(['https://two.test/', []]);
  vi.advanceTimersByTime(20_000);
  expect([heard, player.getStatus(), vi.getTimerCount()]).toEqual([['onError'], 6, 0]);
});

test('standing still for long is an interruption, whatever the element says of itself', () => {
  raise('loadedmetadata', 'canplay', 'playing');
  vi.advanceTimersByTime(10_000);
  expect([heard, player.getStatus()]).toEqual([['onPrepared', 'onInterrupted'], 3]);
  // Pages react to it in this way.
  player.seekTo(1, 0);
  vi.advanceTimersByTime(10_000);
  expect(heard.slice(2)).toEqual(['onInterrupted']);
});

test('a kept lesson that stands still goes on behind that place, or has failed after 20 seconds', async () => {
  vi.stubGlobal('fetch', async () => new Response('#EXTINF:5,\na.ts\n'.repeat(4)));
  player.pullAndPlay(1, { cdn_url: '/lesson.m3u8', start_pos: 7 });
  await vi.advanceTimersByTimeAsync(0);
  raise('loadedmetadata');
  await vi.advanceTimersByTimeAsync(10_000);
  raise('loadedmetadata');
  expect([video.currentTime, heard]).toEqual([10, ['onPrepared']]);
  await vi.advanceTimersByTimeAsync(10_000);
  expect([player.getCurrentPosition(), heard]).toEqual([7, ['onPrepared', 'onError']]);
});

test('a stream that fails is loaded again where it was, with growing pauses, and at last given up', async () => {
  vi.stubGlobal('fetch', () => Promise.reject(new Error('no line')));
  player.on('onBuffering', () => heard.push('onBuffering'));
  player.pullAndPlay(1, { cdn_url: 'https://one.test/lesson' });
  raise('loadedmetadata');
  video.currentTime = 20;
  const fails = () => (video.removeAttribute('src'), raise('error'));
  const pause = async (): Promise<number> => {
    const begin = performance.now();
    for (let steps = 0; steps < 20 && !video.hasAttribute('src'); steps++) await vi.advanceTimersToNextTimerAsync();
    return performance.now() - begin;
  };
  fails();
  expect([await pause(), heard]).toEqual([300, ['onPrepared', 'onBuffering']]);
  // The pupil chooses another place meanwhile, and the line comes back.
  fails();
  player.seekTo(1, 25);
  expect(await pause()).toBeGreaterThan(300);
  raise('loadedmetadata');
  expect([video.currentTime, player.getStatus()]).toEqual([25, 3]);

  video.currentTime = 60;
  fails();
  expect(await pause()).toBe(300);
  for (let count = 0; count < 40 && player.getStatus() === 3; count++) {
    fails();
    if (player.getStatus() === 3) await pause();
  }
  expect([heard.at(-1), player.getCurrentPosition(), vi.getTimerCount()]).toEqual(['onError', 60, 0]);
});

test('a lesson whose sound service has gone waits for it at its place, but not for ever', async () => {
  const devices: { kind: string }[] = [];
  vi.stubGlobal('fetch', async () => new Response('#EXTINF:5,\na.ts\n'.repeat(4)));
  vi.stubGlobal('isSecureContext', true);
  vi.stubGlobal('navigator', { mediaDevices: { enumerateDevices: async () => devices } });
  for (const name of ['onBuffering', 'onDamaged', 'onCompleted'] as const) player.on(name, () => heard.push(name));
  player.pullAndPlay(1, { cdn_url: '/lesson.m3u8' });
  await vi.advanceTimersByTimeAsync(0);
  raise('loadedmetadata');
  Object.defineProperty(video, 'error', { value: { code: 3, message: 'AUDIO_RENDERER_ERROR: gone' } });
  const losesAt = (position: number): void => {
    Object.assign(video, { currentTime: position });
    video.removeAttribute('src');
    raise('error');
  };
  losesAt(7);
  await vi.advanceTimersByTimeAsync(60_000);
  expect([video.hasAttribute('src'), player.getCurrentPosition()]).toEqual([false, 7]);
  devices.push({ kind: 'audiooutput' });
  await vi.advanceTimersByTimeAsync(1000);
  raise('loadedmetadata');
  expect([video.hasAttribute('src'), video.currentTime]).toEqual([true, 7]);

  devices.pop();
  losesAt(9);
  await vi.advanceTimersByTimeAsync(95_000);
  expect([video.hasAttribute('src'), player.getCurrentPosition()]).toEqual([true, 9]);
  expect(heard).toEqual(['onPrepared', 'onBuffering', 'onBuffering']);
});

test('a kept lesson goes on after a sleep, which wakes all timers at once', async () => {
  vi.stubGlobal('fetch', async () => new Response('#EXTINF:5,\na.ts\n'.repeat(4)));
  player.pullAndPlay(1, { cdn_url: '/lesson.m3u8' });
  await vi.advanceTimersByTimeAsync(0);
  raise('loadedmetadata');
  video.currentTime = 3;
  raise('timeupdate');
  vi.advanceTimersToNextTimer();
  expect(player.getCurrentPosition()).toBe(3);
});

test('neither short waits nor a pause in the middle of one are an interruption', () => {
  raise('loadedmetadata');
  for (const position of [1, 2, 3]) {
    video.currentTime = position;
    raise('timeupdate', 'waiting');
    vi.advanceTimersByTime(9000);
  }
  player.pause();
  vi.advanceTimersByTime(60_000);
  expect(heard).toEqual(['onPrepared']);
});

test('a seek that the element passes over, as in a live stream, is completed', async () => {
  const completed = vi.fn();
  player.on('onSeekCompleted', completed);
  raise('loadedmetadata');
  player.seekTo(1, 5);
  await Promise.resolve();
  expect(completed).toHaveBeenCalledOnce();
});

test('a pause before the stream is open holds', () => {
  player.pause();
  raise('loadedmetadata');
  expect(player.getStatus()).toBe(4);
  expect(play).not.toHaveBeenCalled();
});

test('a page does not keep looking for the picture of a stream that has only sound, and finds one that comes later', async () => {
  const first = vi.fn();
  player.on('onFirstVideo', first);
  raise('loadedmetadata');
  const timers = vi.getTimerCount();
  raise('playing');
  expect(vi.getTimerCount()).toBe(timers);
  const played = { length: 1, start: () => 0, end: () => 1 };
  for (const [name, value] of Object.entries({ videoWidth: 16, paused: false, played }))
    Object.defineProperty(video, name, { value });
  raise('resize');
  await vi.advanceTimersByTimeAsync(0);
  expect(first).toHaveBeenCalledOnce();
});
