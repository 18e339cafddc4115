// @vitest-environment jsdom
// Covers what cannot be timed in a real browser: the video of this document plays nothing, and raises events on demand.
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PictureFlow } from './PictureFlow';

let video: HTMLVideoElement;
let told: boolean[];
let end: AbortController;
/**
 * Delivers the next picture by running the callback that was registered last.
 */
let showFrame: () => void;
const state = { paused: false, seeking: false, readyState: 4, currentTime: 10 };
const raise = (...names: string[]): void => names.forEach((name) => video.dispatchEvent(new Event(name)));

beforeEach(() => {
  vi.useFakeTimers();
  Object.assign(state, { paused: false, seeking: false, readyState: 4, currentTime: 10 });
  video = document.createElement('video');
  for (const name of Object.keys(state) as (keyof typeof state)[])
    Object.defineProperty(video, name, { get: () => state[name] });
  showFrame = () => undefined;
  video.requestVideoFrameCallback = (hear) => {
    showFrame = () => hear(0, {} as VideoFrameCallbackMetadata);
    return 1;
  };
  // After a cancel, showing a frame does nothing, as in a browser.
  video.cancelVideoFrameCallback = () => void (showFrame = () => undefined);
  told = [];
  end = new AbortController();
  new PictureFlow(video, (isFlowing) => told.push(isFlowing), end.signal);
});
afterEach(() => vi.useRealTimers());

const play = (): void => {
  raise('play');
  showFrame();
};

test('a short wait, as with each seek, is not told, and a long one is told with its end', () => {
  play();
  raise('seeking', 'waiting');
  // Below the limit of 500 ms, so the frame that follows clears the timer. The flow never counted
  // as broken, and true is not told again.
  vi.advanceTimersByTime(400);
  showFrame();
  expect(told).toEqual([true]);
  raise('waiting');
  vi.advanceTimersByTime(60_000);
  expect(told).toEqual([true, false]);
  // A single picture may come while the data for more are still missing.
  state.readyState = 2;
  // Ready state 2 is below HAVE_FUTURE_DATA, which is 3, so the class asks for another frame
  // instead of reporting.
  showFrame();
  expect(told).toEqual([true, false]);
  state.readyState = 4;
  showFrame();
  expect(told).toEqual([true, false, true]);
});

test('out of sight, where no frames are told of, the position shows that it plays', () => {
  // The wait starts at position 10, and movement counts only beyond 10.1. The first timeupdate
  // therefore tells nothing, and the one at 10.3 does.
  raise('play', 'timeupdate');
  state.currentTime = 10.3;
  raise('timeupdate');
  expect(told).toEqual([true]);
});

test('nothing is waited for in a pause or after the end, and playing on is told anew only after the latter', () => {
  play();
  // The pause clears the timer that waiting has started, and seeking starts none while the video
  // is paused.
  raise('waiting', 'pause');
  state.paused = true;
  raise('seeking');
  vi.advanceTimersByTime(60_000);
  state.paused = false;
  play();
  expect(told).toEqual([true]);
  // A pause alone keeps the flow marked as running. The end resets it, so the next play is told
  // again.
  raise('pause', 'ended');
  play();
  expect(told).toEqual([true, true]);
  raise('waiting');
  // Aborting clears the running timer, so no false follows.
  end.abort();
  vi.advanceTimersByTime(60_000);
  expect(told).toEqual([true, true]);
});
