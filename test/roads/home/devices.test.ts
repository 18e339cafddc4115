// The device page and the check before class, with the browser's test devices: a turning disc and a beep each second.
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { beforeAll, expect, test, vi } from 'vitest';
import { settings } from '@school/runtime';
import { startSchool } from '@school/server';
import { wineLacks } from '@test/support/clientSystem';
import { hasDisplay, openDisplay } from '@test/support/display';
import { ask, logsOf, schoolOfFile } from '@test/support/home';
import { testFolder } from '@test/support/tracks';
import { type HomeApp, startHomeApp } from './homeApp';

vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

/** A sound service that knows all test devices except the second speaker, and notes what it is told to choose. */
const soundService = `#!/bin/sh
cd "$(dirname "$0")"
device() { printf '%s #1\\n\\tState: IDLE\\n\\tName: %s\\n\\tDescription: %s\\n' "$1" "$2" "$3"; }
case "$*" in
  'list sources') device Source mic.1 'Fake Audio Input 1'; device Source mic.2 'Fake Audio Input 2' ;;
  'list sinks') device Sink speaker.1 'Fake Audio Output 1' ;;
  get-default-source) sed 's/.* //' chosen 2>&- || echo mic.1 ;;
  get-sink-mute*) echo 'Mute: no' ;;
  get-sink-volume*) echo 'Volume: front-left: 39322 /  60% / -13.31 dB' ;;
  *mic.2) echo "$*" >> chosen ;;
  *) echo 'No such entity' >&2; exit 1 ;;
esac
`;

/**
 * The string is opened as a route and later compared with the route as a whole, so the order of
 * its parameters matters too.
 */
const COURSE = '/course-detail?courseId=710&lessonId=7001';
/**
 * The client's version code is part of the key, so a check is remembered for that version only.
 */
const TESTED = `IS_DEVICE_TESTED${settings.appVersionCode}`;

const school = await schoolOfFile(startSchool);
let app: HomeApp;
let programs: string;
beforeAll(async () => {
  programs = await testFolder();
  // The name has to be exactly "pactl" and the file executable, or the search through PATH passes
  // it by. Its working folder is this one, so the file "chosen" appears here as well.
  await writeFile(join(programs, 'pactl'), soundService, { mode: 0o755 });
  const env = { PATH: `${programs}:${process.env.PATH}` };
  app = await startHomeApp(school, { env });
  await press('我的');
  // Both wrappers have to be in place before a device is opened, because inUse() knows only what
  // went through them. It names live tracks in the order of their capture, then "sound" for each
  // audio element that plays: camera and microphone give "video,audio", and nothing in use gives
  // an empty string. A reload of the page drops the wrappers.
  await app.run(`{
    const media = navigator.mediaDevices;
    const [capture, play] = [media.getUserMedia.bind(media), HTMLMediaElement.prototype.play];
    const [tracks, sounds] = [[], new Set()];
    media.getUserMedia = async (wish) => {
      const stream = await capture(wish);
      tracks.push(...stream.getTracks());
      return stream;
    };
    HTMLMediaElement.prototype.play = function () {
      if (this.localName === 'audio') sounds.add(this);
      return play.call(this);
    };
    window.inUse = () => [
      ...tracks.filter(({ readyState }) => readyState === 'live').map(({ kind }) => kind),
      ...[...sounds].filter(({ paused }) => !paused).map(() => 'sound'),
    ].join();
  }`);
});

const press = (name: string) => app.person.clicks({ role: 'button', name });
/**
 * Compares the whole list, so a device left running makes the wait fail just as a missing one
 * does.
 */
const isInUse = (devices: string) => app.until(`inUse() === '${devices}'`);
/** The header takes only one click on "返回" a second, and the next test may be there sooner. */
async function goBack(): Promise<void> {
  await press('返回');
  await isInUse('');
  await setTimeout(1000);
}
const seesCamera = () => app.until(`document.querySelector('video')?.checkVisibility() && inUse().includes('video')`);
/**
 * Gives back the number of lit segments, not just true. With a least of 0, an unlit bar would
 * yield 0, which counts as not yet fulfilled, so the least has to be 1 or more.
 */
const litSegments = (least: number) =>
  app.until(`(([lit]) => lit >= ${least} && lit)([document.querySelectorAll('.level-bar .lit').length])`);
const sharedData = () => ask(app.client, app.page, 'ReQuerySharedData', 'QuerySharedData');

const lacksSound = wineLacks('a sound service');

// The tests share one client and run in this order. The microphone chosen here is still expected
// as recorderId in the check before class.
test.skipIf(lacksSound)('each device is chosen and tried, the class learns of it, and none stays in use', async () => {
  await app.person.clicks('设备检测');
  await seesCamera();
  // The browser makes up the camera's id, so it is read from the storage once the picture is
  // there.
  const { cameraId } = await app.storage();
  const choices = { keqian_devcie_test_speak: 'speaker.1', keqian_devcie_test_camera: cameraId };
  // While there is no file "chosen", the sound service names mic.1 as its default source.
  await expect.poll(sharedData).toEqual({ ...choices, keqian_devcie_test_mic: 'mic.1' });

  await press('检测');
  await litSegments(1);
  await app.person.clicks('Fake Audio Input 1');
  await app.person.clicks('Fake Audio Input 2');
  await expect.poll(sharedData).toEqual({ ...choices, keqian_devcie_test_mic: 'mic.2' });
  // The service notes all its arguments, so a single line proves that the choice was made once.
  // Its sed cuts everything up to the last blank, which leaves mic.2 as the new default.
  expect(await readFile(join(programs, 'chosen'), 'utf8')).toBe('-- set-default-source mic.2\n');
  // If the first microphone's track were still live after the change, this would read
  // "video,audio,audio".
  await isInUse('video,audio');
  await litSegments(1);

  // Only one test can be started, since the others are running.
  await press('检测');
  // The upper limit applies to the first count that reaches 20: 21 passes, 25 does not.
  expect(await litSegments(20)).toBeLessThanOrEqual(22);
  await isInUse('video,sound');
  await app.person.clicks('Fake Audio Output 1');
  // The service does not list this speaker. The choice has to fail, and the shared data must keep
  // speaker.1.
  await app.person.clicks('Fake Audio Output 2');
  await expect.poll(() => logsOf(app.client)).toContain('切换扬声器失败');
  expect(await sharedData()).toMatchObject(choices);
  await goBack();
});

test('the pupil is told if the remembered camera is missing, and another one is used', async () => {
  // No camera has this id, so the page has to cope with a choice that it cannot restore.
  await app.run(`localStorage.cameraId = 'gone'`);
  await app.person.clicks('设备检测');
  await app.person.sees('请检查设备是否正常');
  await press('摄像头相机');
  await app.person.clicks('fake_device_0');
  await seesCamera();
  expect((await app.storage()).cameraId).not.toBe('gone');
  await goBack();
});

test('the check before class asks for each device, again for the failed one, and the course learns of it', async () => {
  // Counts over both rounds below. The round that is closed early must not add to it, so the end
  // result is 1.
  await app.run(`window.finished = 0; eventBus.$on('checkDeviceFinish', () => finished++)`);
  await app.push(COURSE);
  await press('去检测');
  await app.person.sees('开始检测');
  // If the button below still had the focus, the key would open a second dialog, and one click would not close both.
  await app.client.press(app.page, 'Enter');
  await press('开始检测');
  await app.person.sees('是否可以听到声音？');
  await isInUse('sound');
  // Leaves without a click, which the dialog would catch. No device may stay in use on a page that is not shown.
  await app.push('/about-us');
  await isInUse('');
  // The interrupted check does not resume in the middle: it has to be started again from its first
  // dialog.
  await press('返回');
  await press('开始检测');
  await isInUse('sound');
  await press('关闭');
  await isInUse('');
  await expect.poll(app.route).toBe(COURSE);
  // Closing the check early must not mark the devices as tested.
  expect(await app.storage()).not.toHaveProperty(TESTED);

  await press('去检测');
  await press('开始检测');
  await press('可以');
  // This compares strings: "12px" is greater than "0px", while an empty style, "0px" itself and a
  // missing bar keep the wait going.
  await app.until(`document.querySelector('.bar')?.style.translate > '0px'`);
  await isInUse('audio');
  // Listens in the capture phase, before the button's own handler, and remembers where on the
  // screen the last click was. The imitated second click needs the same place.
  await app.run(`addEventListener('click', ({ screenX, screenY }) => (place = { screenX, screenY }), true)`);
  await press('不可以');
  await isInUse('');
  // The second click of a double click on "不可以" hits the button that has taken its place.
  await app.run(`[...document.querySelectorAll('button')].find(({ innerText }) => innerText === '重新检测')
    .dispatchEvent(new MouseEvent('click', { ...place, bubbles: true, detail: 2 }))`);
  await press('下一项');
  await seesCamera();
  await press('可以');
  await app.person.clicks('麦克风异常');
  await app.person.sees('1. 麦克风接口是否连接正常');
  // Only the microphone failed, so only its step comes back, and "完成" follows without another look
  // at speaker or camera.
  await press('检测异常项');
  await app.person.sees('大声说话');
  await press('不可以');
  await press('下一项');
  // Empties the list, so that an earlier preview of the course cannot be taken for the one that
  // follows "完成".
  school.requests.length = 0;
  await press('完成');
  // The course counts the check as done even though the microphone has failed twice.
  expect((await school.waitFor('/study/course/preview')).query.deviceChecked).toBe('1');
  await app.person.sees('再检测一次');
  await isInUse('');
  expect(await app.run('finished')).toBe(1);
  expect(await app.storage()).toMatchObject({
    [TESTED]: 'true',
    ...(!lacksSound && { recorderId: 'mic.2', speakerId: 'speaker.1' }),
  });
  await expect.poll(() => logsOf(app.client)).toContain('【课前页 BW】 【设备检测】在检测结果异常页面关闭打点');
});

test('on macOS the browser’s own devices are chosen, and no camera is remembered', async () => {
  // The new address takes effect only with the reload. The remembered camera is deleted first,
  // since the test ends by expecting none.
  await app.run(`isLeft = true;
    delete localStorage.cameraId;
    history.replaceState(null, '', '?os=macos&versionCode=500#/my');
    location.reload()`);
  await app.isUp();
  // This has to follow the reload, which would discard it. The output is noted only when the
  // browser has accepted the speaker, so a refused choice leaves it unset.
  await app.run(`{
    // On macOS, the client does not change the system's devices.
    KCefClient.MediaDevices.setDefaultSpk = async () => 'success';
    const choose = HTMLMediaElement.prototype.setSinkId;
    HTMLMediaElement.prototype.setSinkId = function (id) {
      return choose.call(this, id).then(() => (window.output = id));
    };
  }`);
  await app.person.clicks('设备检测');
  // The width stays 0 until the camera has delivered a picture.
  await app.until(`document.querySelector('video')?.videoWidth`);
  // The first click tests the microphone, the second one the speaker.
  await press('检测');
  await press('检测');
  if (!lacksSound) await litSegments(20);
  await app.person.clicks('Fake Audio Output 1');
  await app.person.clicks('Fake Audio Output 2');
  // Here the ids are the browser's own, with 64 hexadecimal digits for the microphone, and not
  // names of the sound service such as mic.1.
  await expect.poll(sharedData).toMatchObject({
    keqian_devcie_test_speak: await app.until('window.output'),
    keqian_devcie_test_mic: expect.stringMatching(/^[\da-f]{64}$/) as string,
  });
  expect(await app.storage()).not.toHaveProperty('cameraId');
});

test.runIf(hasDisplay)(
  'a pupil without any device is told so, and can finish the check even on a small screen',
  async () => {
    // A laptop's screen of 1366 x 768 pixels at 150 %.
    const { name: display } = await openDisplay({ size: '911x512' });
    // A second client on a display of its own, whose size is the laptop's divided by 1.5: 1366 /
    // 1.5 is about 911, and 768 / 1.5 is 512.
    const bare = await startHomeApp(school, { display });
    const { person } = bare;
    await person.clicks('我的');
    await person.sees('意见反馈');
    // Tells by how many pixels the content is larger than its box. The side completes the property
    // names, so it has to be "Width" or "Height"; 0 means that nothing needs scrolling.
    const overflow = (selector: string, side: string) =>
      bare.run(`((box) => box.scroll${side} - box.client${side})(document.querySelector('${selector}'))`);
    expect(await overflow('.page-area', 'Width')).toBe(0);
    await person.clicks('设备检测');
    await person.sees('请检查设备是否正常');
    await person.sees('未检测到摄像头');
    await bare.push(COURSE);
    await person.clicks('去检测');
    await person.clicks('开始检测');
    expect(await overflow('.dialog-component', 'Height')).toBe(0);
    // One round for each of the three devices. The last one has no next item, so its button reads
    // "跳过".
    for (const moveOn of ['下一项', '下一项', '跳过']) {
      await person.sees('无法检测到设备');
      await person.clicks('不可以');
      await person.clicks(moveOn);
    }
    // The page breaks this sentence into several lines, which are joined before the comparison.
    expect((await person.reads()).replaceAll('\n', '')).toContain('检测到3处设备异常');
  },
);
