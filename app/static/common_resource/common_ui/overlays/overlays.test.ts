// @vitest-environment jsdom
// Tests the overlays with the real animation player and a fake clock.
import { expect, onTestFinished, test, vi } from 'vitest';
import { createApp } from 'vue';
import { ClassWindow } from '@test/support/classWindow';
import type { RenderedKind } from '../root/options';

/** jsdom draws and plays nothing. */
function fakeMedia() {
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue({ fillRect() {}, drawImage() {} } as never);
  HTMLCanvasElement.prototype.toDataURL = () => 'data:image/jpeg;base64,/9j/';
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue();
  const start = vi.fn();
  HTMLImageElement.prototype.decode = function () {
    return this.src.endsWith('broken') ? Promise.reject(new Error('no picture')) : new Promise(() => {});
  };
  class AudioContext {
    state = 'running';
    decodeAudioData = async () => ({});
    createBufferSource = () => ({ connect() {}, start });
  }
  const getUserMedia = vi.fn<() => Promise<unknown>>();
  vi.stubGlobal('AudioContext', AudioContext);
  vi.stubGlobal('fetch', async () => new Response(''));
  Object.assign(navigator, { mediaDevices: { getUserMedia } });
  return { play, start, getUserMedia };
}

async function show(kind: RenderedKind, params: object, invokeMethod: object = {}) {
  const window = new ClassWindow();
  const media = fakeMedia();
  const markPoint = vi.fn();
  const updateBrowserView = vi.fn(async (_: { bounding: { width: number } }) => {});
  const getBrowserViewInfo = async () => ({ data: { bounding: { x: 0, y: 90, width: 128, height: 214 } } });
  // The size of the energy board's view.
  Object.assign(globalThis, { innerWidth: 230, innerHeight: 300 });
  const load = async () => ({
    ...(await import('../kinds')),
    ...(await import('../root/options')),
    ...(await import('@kit/classroom/store/classroomStore')),
  });
  const bvManager = { updateBrowserView, getBrowserViewInfo };
  const api = { invokeMethod: { markPoint, ...invokeMethod }, bvManager };
  const { components, propertiesOf, classroomStore } = await window.page('/common-ui.html', load, api);
  const page = document.createElement('div');
  const properties = {
    ...propertiesOf[kind]({ componentName: 'one', ...params }, 'view'),
    handlerClose: () => app.unmount(),
  };
  const app = createApp((await components[kind]!()).default, properties);
  app.mount(page);
  await window.pass();
  await vi.dynamicImportSettled();
  onTestFinished(async () => {
    if (page.hasChildNodes()) app.unmount();
    // The player stops its loop with the next frame.
    await window.pass(50);
  });

  const reports = () => window.heard('onCloseClick');
  /** The overlay reports its close once, after this time. */
  async function closesAfter(ms: number, margin = 1): Promise<void> {
    await window.pass(ms - margin);
    expect(reports()).toEqual([]);
    await window.pass(2 * margin);
    expect(reports()).toEqual([{ componentName: 'one', type: kind }]);
    await window.pass(20_000);
    expect(reports()).toHaveLength(1);
  }
  const click = (label: string) => page.querySelector<HTMLElement>(`[aria-label=${label}]`)!.click();
  return { window, page, ...media, markPoint, updateBrowserView, classroomStore, reports, closesAfter, click };
}

const withPicture = (p: string) => ({ layers: [], assets: [{ u: 'images/', p, w: 1, h: 1 }] });

const energy = (isFinish: number) => ({
  bounding: { x: 0, y: 0, width: 230, height: 300 },
  data: { isFinish, groupInfo: [{ groupId: 1, groupName: 'A', score: 1 }] },
});

test.each<[RenderedKind, object]>([
  ['SinglePraise', {}],
  ['SinglePraise', { data: { type: 0 } }],
  ['SinglePraise', { data: { type: 3, content: '好' } }],
  ['EnergyShow', { data: {} }],
  ['EnergyShow', { data: { groupInfo: [null] } }],
  ['ResultFeedback', { hasThemePath: true, primarySkinKey: '5', skin: { rightBackLot: 7 } }],
])('%s closes at once with the data %j', async (kind, params) => {
  const { window, reports } = await show(kind, params);
  await window.pass(1);
  expect(reports()).toEqual([{ componentName: 'one', type: kind }]);
});

test.each([
  [{ type: 0 }, undefined, '小满，好', 1],
  [{ type: 1 }, false, '乐乐，好', 0],
])('a praise %j with isSelf %s', async (data, isSelf, words, tracked) => {
  const praise = await show('SinglePraise', {
    isSelf,
    studentName: '小满',
    to: '乐乐',
    data: { ...data, content: '好' },
  });
  expect(praise.page.textContent).toBe(words);
  expect(praise.markPoint).toHaveBeenCalledTimes(tracked);
  await praise.closesAfter(6000);
});

test.each([
  ['BigSkill', 550, 2900],
  ['Knockblackboard', 1200, 3500],
] as const)('%s sounds after %i ms and ends with its animation', async (kind, soundMs, endMs) => {
  const { window, start, closesAfter } = await show(kind, {});
  await window.pass(soundMs - 1);
  expect(start).not.toHaveBeenCalled();
  await window.pass(1);
  expect(start).toHaveBeenCalledOnce();
  await closesAfter(endMs - soundMs, 150);
});

test.each<[string, () => Promise<unknown>, number]>([
  ['never answers', () => new Promise(() => {}), 2000],
  ['fails', () => Promise.reject(new Error('broken')), 0],
  ['is a picture', async () => '/skin/right.png', 0],
  ['is no animation', async () => ({ points: 5 }), 0],
  ['has a broken picture', async () => withPicture('broken'), 0],
  ['has a picture that does not come', async () => withPicture('slow'), 2000],
])('a result whose skin %s shows the built-in loop', async (_, getFeedbackData, afterMs) => {
  const result = await show('ResultFeedback', { hasThemePath: true, primarySkinKey: '5' }, { getFeedbackData });
  await result.window.pass(afterMs);
  await vi.dynamicImportSettled();
  expect(result.page.querySelector('.loop path')).not.toBeNull();
  expect(result.play).toHaveBeenCalledOnce();
  await result.closesAfter(3300);
});

test('a camera that never opens is tried four times, and handed back between the tries', async () => {
  const { window, getUserMedia, closesAfter } = await show('CameraUpload', {});
  const began = Date.now();
  const tries: number[] = [];
  getUserMedia.mockImplementation(async () => {
    tries.push(Date.now() - began);
    throw new Error('busy');
  });
  await closesAfter(16_000);
  expect(tries).toEqual([1000, 5000, 10_000, 16_000]);
  expect(window.heard('toast')).toHaveLength(1);
  expect(window.heard('onConfirmClick')).toMatchObject([{ status: -1, pid: '', width: 0, height: 0 }]);
  const claims = window.heard('listenToVuexChange').map((message) => Number((message as { data: boolean }).data));
  expect(claims.join('')).toBe('10101010');
});

test.each([
  ['before it is asked for', 500, 0],
  ['while it is opening', 1500, 1],
  ['while it runs', 3000, 1],
])('a camera closed %s is left off', async (_, afterMs, opened) => {
  const { window, getUserMedia, reports } = await show('CameraUpload', {});
  const tracks = [{ stop: vi.fn() }];
  const stream = { getTracks: () => tracks, getVideoTracks: () => tracks };
  getUserMedia.mockImplementation(() => new Promise((done) => setTimeout(done, 1000, stream)));
  await window.pass(afterMs);
  window.emit('listenToEventBusChange', { key: 'ON_CLOSE_CAMERAUPLOAD' });
  await window.pass(20_000);
  expect([getUserMedia.mock.calls.length, tracks[0].stop.mock.calls.length]).toEqual([opened, opened]);
  expect([reports().length, window.heard('onConfirmClick'), window.heard('toast')]).toEqual([1, [], []]);
});

test('a photo is sent once however often the pupil presses, and again only after a refusal or without an answer', async () => {
  const { window, page, getUserMedia, click, reports } = await show('CameraUpload', {});
  const tracks = [{ stop() {} }];
  getUserMedia.mockResolvedValue({ getTracks: () => tracks, getVideoTracks: () => tracks });
  await window.pass(1000);
  click('拍照');
  await window.pass();
  const buttons = () => [...page.querySelectorAll<HTMLButtonElement>('footer button')];
  const press = async () => {
    for (let times = 0; times < 3; times++) {
      buttons().at(-1)!.click();
      await window.pass();
    }
    expect(buttons().map(({ disabled, textContent }) => [disabled, textContent])).toEqual([
      [true, '重拍'],
      [true, '提交中…'],
    ]);
    return window.heard('uploadPhotoToCDN').length;
  };
  const answer = (data: object) => window.emit('OnReturnData', { actionName: 'uploadPhotoToCDN', data });

  expect(await press()).toBe(1);
  answer({ errNo: 2 });
  await window.pass();
  expect(await press()).toBe(2);
  await window.pass(30_000);
  expect(await press()).toBe(3);
  expect(window.heard('toast')).toHaveLength(2);
  answer({ errNo: 0, data: { pid: 'p1.jpg' } });
  await window.pass();
  expect([window.heard('onConfirmClick'), reports().length]).toMatchObject([[{ pid: 'p1', status: 0 }], 1]);
});

test('a running board makes way for the final one, which takes no more updates', async () => {
  const { window, page, classroomStore, closesAfter } = await show('EnergyShow', energy(0));
  await classroomStore.dispatch('setEnergyData', energy(1));
  await window.pass(549);
  expect(page.textContent).toContain('能量情况');
  await window.pass(1);
  await classroomStore.dispatch('setEnergyData', { data: { isFinish: 0, groupInfo: [] } });
  await window.pass();
  expect(page.textContent).toMatch(/本轮结果.*A/);
  await closesAfter(5000);
});

test('the end of a round just after a fold keeps the view wide; a forced close is told once', async () => {
  const { window, click, classroomStore, updateBrowserView, reports } = await show('EnergyShow', energy(0));
  click('收起');
  await window.pass(300);
  click('展开');
  await classroomStore.dispatch('setEnergyData', energy(1));
  await window.pass(2000);
  expect(updateBrowserView.mock.calls.map(([{ bounding }]) => bounding.width)).toEqual([230]);
  window.emit('closeEnergyShow');
  await window.pass(10_000);
  window.emit('closeEnergyShow');
  await window.pass();
  expect(reports()).toHaveLength(1);
});

test('a board whose view has shrunk with the window takes its size back where it is, and folds there', async () => {
  const { window, click, updateBrowserView } = await show('EnergyShow', energy(0));
  Object.assign(globalThis, { innerWidth: 128, innerHeight: 214 });
  dispatchEvent(new Event('resize'));
  await window.pass(300);
  click('收起');
  await window.pass(800);
  expect(updateBrowserView.mock.calls.map(([{ bounding }]) => bounding)).toEqual([
    { x: 0, y: 90, width: 230, height: 300 },
    { x: 0, y: 90, width: 25, height: 300 },
  ]);
});
