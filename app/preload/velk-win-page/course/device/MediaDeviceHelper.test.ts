// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { listDevices } from './deviceList';

/**
 * Every call succeeds by default. Tests replace single answers with the `Once` variants, so that
 * the next call succeeds again.
 */
const client = {
  initSDK: vi.fn(async () => true),
  getMicList: vi.fn(async () => ({ 'USB 麦克风 (Yeti)': { id: 'system.yeti' } })),
  getSpkList: vi.fn(async () => ({})),
  getCameraList: vi.fn(async () => []),
  getVolume: vi.fn(async () => 40),
  setDefaultMic: vi.fn(async () => 'success'),
};
vi.stubGlobal('KCefClient', { MediaDevices: client });

/**
 * Static imports run before any statement of a module, so the helper is imported here, after the
 * client's global exists.
 */
const { MediaDeviceHelper } = await import('./MediaDeviceHelper');

const device = (kind: string, deviceId: string, label: string, groupId = '') =>
  ({ kind, deviceId, label, groupId }) as MediaDeviceInfo;

/**
 * What the client contributes if it names no devices.
 */
const none = { audioinput: [], audiooutput: [], videoinput: [], chosen: [] };

const media = { enumerateDevices: vi.fn(async () => [device('audioinput', 'm1', 'Yeti')]), getUserMedia: vi.fn() };
// jsdom has no `mediaDevices`, which the helper needs for listing and opening devices.
Object.defineProperty(navigator, 'mediaDevices', { value: media });

// The helper's state is static and would otherwise pass from one test to the next.
beforeEach(() => MediaDeviceHelper.initSDK());

// In order: a name in brackets, the longer of two names that both begin the label, an exact name
// before a longer one listed earlier, and two labels that match nothing. The empty label must not
// match the empty name.
test.each([
  ['Yeti', 'system.yeti'],
  ['USB 耳机 2 (Realtek)', 'system.second'],
  ['USB 耳机', 'system.exact'],
  ['Unknown', 'web'],
  ['', 'web'],
])('the device that the browser names "%s" has the id %s', (label, id) => {
  const names = {
    'USB 麦克风 (Yeti)': 'system.yeti',
    '': 'x',
    'USB 耳机 2': 'system.second',
    'USB 耳机': 'system.exact',
  };
  const ids = { ...none, audioinput: Object.entries(names) };
  expect(listDevices([device('audioinput', 'web', label)], ids, null).micDevices[0].id).toBe(id);
});

test('the system’s choices are found by their group and not listed, and a remembered camera stays the choice', () => {
  // The entry `default` has group `b`, as has `m2`, which makes `m2` the default. `communications`
  // points to `m1` and must not count.
  const found = [
    ...[device('audioinput', 'default', 'Default', 'b'), device('audioinput', 'communications', 'Default', 'a')],
    ...[device('audioinput', 'm1', 'A', 'a'), device('audioinput', 'm2', 'B', 'b')],
    ...[device('audiooutput', 's1', 'A', 'a'), device('videoinput', 'c1', 'C')],
  ];
  const { micDevices, ...devices } = listDevices(found, none, null);
  expect(micDevices.map(({ id }) => id)).toEqual(['m1', 'm2']);
  expect(devices).toMatchObject({ defaultMicId: 'm2', defaultSpkId: '', defaultCameraId: 'c1' });
  expect(listDevices(found, none, 'gone').defaultCameraId).toBe('gone');
  // The client's default devices count only if the browser does not tell them.
  const chosen = ['m1', 's1'];
  expect(listDevices(found, { ...none, chosen }, null)).toMatchObject({ defaultMicId: 'm2', defaultSpkId: 's1' });
});

test('each of two cameras of one make has its own id', () => {
  const found = ['c1', 'c2', 'c3'].map((id) => device('videoinput', id, 'HD 摄像头'));
  const videoinput: [string, string][] = [
    ['HD 摄像头 (04f2)', 'first'],
    ['HD 摄像头', 'second'],
  ];
  const { cameraDevices } = listDevices(found, { ...none, videoinput }, null);
  // The exact name goes to the first camera and the longer one to the second. The third finds no
  // name left and keeps the browser's id.
  expect(cameraDevices.map(({ id }) => id)).toEqual(['second', 'first', 'c3']);
});

test('a client that fails or never answers leaves the browser’s ids', async () => {
  vi.useFakeTimers();
  const listed = async () => {
    const list = MediaDeviceHelper.getDeviceList();
    // Fake time must run while the list is pending, or a client that never answers would hold up
    // the test.
    await vi.advanceTimersByTimeAsync(10_000);
    return (await list).data.micDevices.map(({ id }) => id);
  };
  expect(await listed()).toEqual(['system.yeti']);
  client.getMicList.mockRejectedValueOnce(new Error('gone'));
  expect(await listed()).toEqual(['m1']);
  client.initSDK.mockReturnValueOnce(new Promise(() => undefined));
  expect(await listed()).toEqual(['m1']);
  vi.useRealTimers();
});

test('a camera that opens only after its page was left, or another one was chosen, is let go', async () => {
  const opened: { stop: () => void }[] = [];
  const answers: (() => void)[] = [];
  media.getUserMedia.mockImplementation(
    () =>
      new Promise((done) => {
        const track = { stop: vi.fn() };
        opened.push(track);
        // Each stream opens only when the test calls its answer, so the test decides what happens
        // in between.
        answers.push(() => done({ getTracks: () => [track] }));
      }),
  );
  // jsdom does not implement playing. `play` must return a promise, because `openCamera` attaches
  // a `catch` to it.
  const video = Object.assign(document.createElement('video'), { play: async () => undefined, pause: () => undefined });
  const isStopped = () => opened.map(({ stop }) => vi.mocked(stop).mock.calls.length > 0);
  expect(MediaDeviceHelper.closeCamera().errNo).toBe(1);

  // Both calls reach `getUserMedia` before either is answered. The second raises the request
  // number of `Capture`, so the first stream is stopped on arrival and its call rejects, which
  // `catch` turns into a value to compare.
  const outcomes = ['first', 'second'].map((id) =>
    MediaDeviceHelper.openCamera(video, id).catch((failure: unknown) => failure),
  );
  answers.forEach((answer) => answer());
  expect(await Promise.all(outcomes)).toMatchObject([{ errNo: 1 }, { errNo: 0 }]);
  expect(isStopped()).toEqual([true, false]);

  const late = MediaDeviceHelper.openCamera(video, 'third');
  // Closing succeeds although the third stream is still opening, since `openCamera` stores the
  // element before it waits. The second stream was already released when the third was requested.
  expect(MediaDeviceHelper.closeCamera().errNo).toBe(0);
  answers[2]();
  await expect(late).rejects.toMatchObject({ errNo: 1, nativeMethod: 'openCamera' });
  expect(isStopped()).toEqual([true, true, true]);
});

test('a refused microphone changes nothing', async () => {
  await MediaDeviceHelper.switchMic('one');
  // The client can refuse in two ways, by an answer other than "success" and by a rejection.
  // `switchMic` resolves with a failed result for both, and the first choice stays.
  client.setDefaultMic.mockResolvedValueOnce('No such entity').mockRejectedValueOnce(new Error('broken'));
  const refused = { errNo: 1, errMsg: 'No such entity', nativeMethod: 'switchMic' };
  expect(await MediaDeviceHelper.switchMic('two')).toEqual(refused);
  expect(await MediaDeviceHelper.switchMic('two')).toMatchObject({ errNo: 1, errMsg: new Error('broken') });
  expect(MediaDeviceHelper.devices.defaultMicId).toBe('one');
});

test('a volume that cannot be read is reported once, as 0', async () => {
  vi.useFakeTimers();
  const levels: number[] = [];
  client.getVolume.mockResolvedValueOnce(40).mockRejectedValue(new Error('no sound service'));
  MediaDeviceHelper.onSpkSoundLevel((level) => levels.push(level));
  await vi.advanceTimersByTimeAsync(5000);
  // The level is read every 500 ms, so 5000 ms leave time for ten readings. The first gives 40,
  // and the second fails, which stops the timer and reports 0. Without that stop, more zeros would
  // follow.
  expect(levels).toEqual([40, 0]);
  vi.useRealTimers();
});
