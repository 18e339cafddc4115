// Each overlay in a real room. It is opened as by a class's page, and checked in a picture of the window.
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { publish } from '@school/services/packages';
import { classPageScript } from '@test/support/classPageScript.mjs';
import type { ViewInfo } from '@test/support/control';
import { schoolOfFile, written } from '@test/support/home';
import { testPath } from '@test/support/clientSystem';
import { pixel } from '@test/support/pictures';
import { animation, box } from '../../../app/static/common_resource/common_ui/art/draw';
import { colours } from '../../../app/static/common_resource/common_ui/art/figures';
import { HeldOverlay, holdOverlays } from './heldOverlays';
import { openRoom, type Room } from './openRoom';

vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

/**
 * The colour of the test's own skin. Finding it in a picture proves that the skin's file was used
 * and not the built-in art.
 */
const SKIN = '#ff00ff';
/** The size of the display that a headless client has. */
const [WIDTH, HEIGHT] = [1920, 1080];
const json = JSON.stringify;

const school = await schoolOfFile();
school.answer('/kit.js', await classPageScript());
school.answer('/mix-room-live/room', {
  body: `<!doctype html><body style="background: #fff"><script src="/kit.js"></script>
    <div id="courseware-block" style="position: fixed; left: 100px; top: 50px; width: 800px; height: 450px"></div>`,
});

let room: Room;
/**
 * Page id of the view 'room', which plays the class's page. Overlays are opened from it, and `run`
 * uses it unless told otherwise.
 */
let lead: number;

const run = (code: string, page = lead): Promise<unknown> => room.client.run(page, code);

beforeAll(async () => {
  room = await openRoom(school);
  // The view gets fixed bounds, so the window must have reached its full size first.
  await room.client.waitFor(() => room.run(`innerWidth === ${WIDTH}`));
  const bounding = { x: 0, y: 0, width: WIDTH, height: HEIGHT };
  lead = await room.view({ name: 'room', url: school.url('course', '/mix-room-live/room'), bounding });
  // Twenty frames at 20 per second make a loop of one second, filled with the skin's colour
  // throughout.
  const loop = json(animation({ fr: 20, ip: 0, op: 20, w: 400, h: 400 }, box(0, 0, 400, 400, 0, SKIN)));
  // The picture of this one is in a file of its own.
  const layer = { ty: 2, refId: 'all', ip: 0, op: 20, st: 0, sr: 1, ks: {} };
  // `u` and `p` together give 'images/all.svg', relative to the animation's own file. That is why
  // the picture is published under 'skin/images'.
  const assets = [{ id: 'all', w: 400, h: 400, u: 'images/', p: 'all.svg', e: 0 }];
  const apart = json({ v: '5.7.7', fr: 20, ip: 0, op: 20, w: 400, h: 400, assets, layers: [layer] });
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="400" height="400"><rect width="400" height="400" fill="${SKIN}"/></svg>`;
  const files = { 'skin/oops.json': apart, 'skin/images/all.svg': picture, 'skin/hooray.json': loop };
  const resourceList = [await publish(11, files)];
  await room.client.waitFor(() => run('Boolean(window.kit)'));
  // Theme 11 is downloaded for live room 5, the two numbers in the store's key below. A wrong
  // result then uses 'oops.json' and a right one 'hooray.json'. `heard` is looked up when a toast
  // arrives, so it may be replaced for every overlay.
  await run(`{
    const { CommonData, invokeMethod } = ZI2Dodeve;
    invokeMethod.DownloadTheme(${json(resourceList)}, 5);
    CommonData.setLiveRoomId(5), CommonData.setGroupId(2), CommonData.setPreloadingData({ skinsDownloadType: 1 });
    kit.skinStore[11].config = { resultView: { wrongBackLot: 'oops.json', rightBackLot: 'hooray.json' } };
    kit.onEvent('toast', ({ msg }) => heard.push(msg));
    null;
  }`);
  // Must come before the first overlay, as only scripts sent from now on carry the held clock.
  await holdOverlays(room.client, lead);
  // The entry appears in the store when the theme is ready. Until then a result could not show the
  // skin.
  await room.client.waitFor(() => room.client.do('store', { get: 'PC_THEME_CONFIG.5.11' }));
});

/** The visible overlays. */
const overlays = async (): Promise<ViewInfo[]> =>
  (await room.client.windows()).flatMap(({ views }) => views).filter(({ url }) => url.includes('common-ui'));

const isClear = () => expect.poll(overlays).toEqual([]);

// `open` takes the last visible overlay as its own, so none may be left over from the test before.
// The energy board is closed by an event of its own.
afterEach(async () => {
  await run(`kit.facade.commonUIHub.destroyAllUI(), ZI2Dodeve.invokeEmitOn.emit('closeEnergyShow')`);
  await isClear();
});

/**
 * Starts with an empty `heard`, makes the call in the class's page and returns the newest visible
 * overlay once its clock is held. `call` is code placed after `kit.facade.` and has to give a
 * promise.
 */
async function open(call: string): Promise<HeldOverlay> {
  await run(`heard = [], kit.facade.${call}.then(() => {})`);
  const { pageId } = await room.client.waitFor(async () => (await overlays()).at(-1));
  return HeldOverlay.at(room.client, pageId);
}

/** Takes a picture of the whole window, since one of a single point often lacks the views. */
const colourAt = (x: number, y: number) => expect.poll(async () => pixel(await room.client.picture(room.window), x, y));

test('a result is shown with the room’s skin, or with the built-in one if the skin’s file is missing', async () => {
  const finish = `resultFeedbackFinish: () => heard.push('finished')`;
  // The unclosed tag in the pupil's answer must appear as plain text, not as markup.
  const wrong = await open(`resultFeedback({ type: 4, selfAnswer: '<b>A', rightAnswer: 'B', ${finish} })`);
  await wrong.sees('你的答案是:<b>A');
  await wrong.sees('正确答案是:B');
  await colourAt(960, 300).toBe(SKIN);
  // Each ring ends one held second: the overlay goes from 3s to 2s to 1s, and the third ring
  // closes it.
  for (const left of ['3s', '2s', '1s']) {
    await wrong.sees(left);
    await wrong.ring(1000);
  }
  await isClear();
  expect(await run('heard')).toEqual(['finished']);

  const skin = testPath(String(await run('ZI2Dodeve.CommonData.getThemePathById(5, 11)')));
  // The configuration still names this file, so the right result finds it missing and has to fall
  // back to the built-in picture.
  await rm(join(skin, 'skin/hooray.json'));
  const right = await open(
    `resultFeedback({ type: 0, tipsContent: '答对啦', energyClerk: '+10', collectSubject: '1' })`,
  );
  await colourAt(960, 337).toBe(colours.sun);
  await right.clicks('关闭');
  await isClear();
});

test('the energy board shows gains, can be folded, ends with medals, and stays for the next round', async () => {
  // Only the first group's score varies; B and C stay at 50. With 30 for A, the board lists B, C,
  // A, the highest first.
  const energy = (first: number, isFinish = 0): string => {
    const groupInfo = [first, 50, 50].map((score, n) => ({
      groupId: n + 1,
      groupName: 'ABC'[n],
      score,
      totalScore: 100,
    }));
    return json({ data: { isFinish, groupInfo } });
  };
  const place = () => expect.poll(async () => (await overlays())[0]?.bounds);
  const board = await open(`energyShow(${energy(30)})`);
  const words = () => expect.poll(async () => (await board.reads()).replace(/\s+/g, ' '));
  await words().toBe('能量情况 B C A');
  await run(`kit.syncStoreAction('setEnergyData', ${energy(45)})`);
  // The gain is the difference to the score before: 45 - 30 = 15. It goes away when the timer of
  // 3000 ms ends.
  await words().toBe('能量情况 B C A + 15');
  await colourAt(5, 400).toBe('#123f35');
  await board.ring(3000);
  await words().toBe('能量情况 B C A');

  await board.clicks('收起');
  await place().toEqual({ x: 0, y: 259, width: 25, height: 300 });
  await run(`kit.syncStoreAction('setEnergyData', ${energy(45, 1)})`);
  // The end of the round unfolds the board by itself, from a width of 25 back to 230.
  await place().toEqual({ x: 0, y: 259, width: 230, height: 300 });
  // Equal scores share a place and the next group follows directly: 50 and 50 are both first, 45
  // is second.
  await words().toBe('本轮结果 1 B 50 1 C 50 2 A 45');
  await board.ring(5000);
  await isClear();

  // The same page id shows that the board was hidden and is used again. It must therefore not
  // carry over the medals or a gain from the last round.
  expect((await open(`energyShow(${energy(0)})`)).pageId).toBe(board.pageId);
  await words().toBe('能量情况 B C A');
});

test('a photo is sent to the class’s page, but not logged; if it is refused, it can be sent again', async () => {
  // `push` returns the new length. The first photo gives 1 and is refused with `errNo: 2`; the
  // second gives 2 and is accepted.
  await run(`photos = [], void kit.onEvent('uploadPhotoToCDN', ({ imgBaseString, __callback__ }) => {
    __callback__(photos.push(imgBaseString) > 1 ? { errNo: 0, data: { pid: 'p1.jpg', width: 484 } } : { errNo: 2 });
  })`);
  const camera = await open('cameraUpload({}, (result) => heard.push(result))');
  await camera.sees('要将答案全部框在镜头里哦');
  await camera.ring(1000);
  const place = `document.querySelector('.shutter').getBoundingClientRect().toJSON()`;
  // The button's place is read before the click, because the button is gone afterwards and the
  // second click must land on the same spot.
  const { x, y } = (await camera.inside(place)) as DOMRect;
  await camera.clicks('拍照');
  // Children double-click, and "重拍" has taken the place of the button by now.
  await camera.sees('重拍');
  await room.client.do('mouse', { window: room.window, x: x + 10, y: y + 27, type: 'again' });
  await camera.clicks('提交');
  await expect.poll(() => run('heard')).toEqual(['上传失败请重新']);
  await camera.clicks('提交');
  await isClear();
  // The first entry in `heard` is the message about the failure, the second the result. Its `pid`
  // has lost the ending '.jpg'.
  expect(await run('heard[1]')).toMatchObject({ pid: 'p1', width: 484, status: 0 });

  const photo = String(await run('photos[1]'));
  // Base64 of a JPEG starts with '/9j/'. The 2000 characters after it also guarantee that the
  // parts cut out below are not empty, as an empty string would be found in any log.
  expect(photo).toMatch(/^data:image\/jpeg;base64,\/9j\/.{2000}/);
  // The logs are read only once they mention the confirming click. Before that, a missing photo
  // would prove nothing.
  const logs = await room.client.waitFor(async () => {
    const all = await written(room.client, /\.log$/);
    return all.includes('trigger onConfirmClick') ? all : null;
  });
  // The prefix of the data URL has 23 characters, so the first part is the start of the image data
  // itself. The second is from further inside, in case only the start was cut off.
  for (const part of [photo.slice(23, 60), photo.slice(1000, 1040)]) expect(logs.includes(part)).toBe(false);
});

test('if a question ends before its camera has appeared, the camera does not stay', async () => {
  await run(`taken = [], ZI2Dodeve.invokeEmitOn.on('listenToVuexChange', ({ key, data }) => {
    if (key === 'setOpenMyCamera') taken.push(data);
  }), null`);
  // Both go out in one script without waiting, so the question ends while the camera's overlay is
  // still being opened.
  await run(`void kit.facade.cameraUpload({}),
    ZI2Dodeve.invokeEmitOn.emit('listenToEventBusChange', { key: 'ON_CLOSE_CAMERAUPLOAD' })`);
  // The camera must be taken and then given back. Checking only for a missing overlay would pass
  // before it had even appeared.
  await expect.poll(() => run('taken.slice(0, 2)'), { timeout: 20_000 }).toEqual([true, false]);
  await isClear();
});

test('a praise stays for its time', async () => {
  const praise = await open(`singlePraise({ isSelf: false, to: '乐乐', data: { type: 2, content: '回答得真棒' } })`);
  await praise.sees('乐乐，回答得真棒');
  await colourAt(935, 485).toBe(colours.rose);
  await praise.ring(6000);
  await isClear();
});

test.each([
  ['bigSkill', 2000, [960, 375], colours.sun],
  ['knockblackboard', 1200, [900, 630], '#1d5c4b'],
])('%s plays over the class, which stays visible behind it, and then ends', async (kind, atMs, [x, y], colour) => {
  const effect = await open(`${kind}()`);
  await room.client.waitFor(() => effect.inside(`Boolean(document.querySelector('svg'))`));
  // Each frame moves the animation on by 400 ms up to this limit, where it stands still. For 2000
  // that is five frames, for 1200 three, so the picture is taken at a known moment however slow
  // the machine is.
  await effect.inside(`playUntilMs = ${atMs}`);
  await colourAt(x, y).toBe(colour);
  // White is the background of the class's page, so the effect has to be transparent here.
  await colourAt(20, 20).toBe('#ffffff');
  await effect.inside('playUntilMs = 4400');
  await isClear();
});

test('a screenshot shrinks over the place where it was taken', async () => {
  // An untouched canvas is 300 by 150, and its default fill is black. Only the part after the
  // comma is passed on, without the data URL's prefix.
  const picture = `(() => {
    const pen = document.createElement('canvas').getContext('2d');
    pen.fillRect(0, 0, 300, 150);
    return pen.canvas.toDataURL('image/jpeg').split(',')[1];
  })()`;
  const screenshot = await open(`screenShotAnimation(${picture})`);
  const frame = () => screenshot.inside(`document.images[0]?.getBoundingClientRect().toJSON()`);
  // The block for the courseware spans 100 to 900 and 50 to 500, so its centre is (500, 275). A
  // picture of six tenths its size, 480 by 270, then begins at 500 - 240 = 260 and 275 - 135 =
  // 140.
  await expect.poll(frame).toMatchObject({ x: 260, y: 140 });
  await colourAt(500, 275).toBe('#000000');
  await screenshot.ring(2000);
  await isClear();
  expect(await run('heard')).toEqual(['截图已保存']);
});

test('the help centre closes a stuck question, but not the class’s own views, and frees the camera', async () => {
  for (const name of ['courseContainer', 'stuck'])
    await run(`ZI2Dodeve.bvManager.createBrowserView({ name: '${name}' }).then(() => {})`);
  // A pupil who sees nothing yet presses again.
  await run('for (let times = 0; times < 3; times++) void kit.facade.helpCenter()');
  const first = await open('helpCenter()');
  await first.sees('遇见问题怎么办？');
  // Four calls were made by now, and still there is one overlay.
  expect(await overlays()).toHaveLength(1);
  await room.client.press(first.pageId, 'Escape');
  await isClear();

  const help = await open('helpCenter()');
  await help.sees('遇见问题怎么办？');
  // Otherwise, Enter would press the class's button again and open a second help centre.
  await room.client.waitFor(() => help.inside('document.hasFocus()'));
  // The subscription makes changes of this value reach the page's store, where `isCameraLent`
  // reads it. The upload is not awaited, since it is still open when the help centre ends it.
  await run(`kit.subscribeStoreSync('setOpenMyCamera'), void kit.facade.cameraUpload({})`);
  const isCameraLent = () => expect.poll(() => run('kit.classroomStore.state.isOpenMyCamera'));
  await isCameraLent().toBe(true);
  await help.clicks('强制结束');
  await isClear();
  const names = () => run('ZI2Dodeve.bvManager.getBrowserViews().then(({ data }) => [...data.values()])');
  // 'stuck' is gone while the class's own two views remain. Names with 'RESIDENT' are left out of
  // the comparison.
  expect(((await names()) as string[]).filter((name) => !name.includes('RESIDENT'))).toEqual([
    'room',
    'courseContainer',
  ]);
  expect(await run('heard')).toEqual(['已尝试结束']);
  await isCameraLent().toBe(false);
});

test('Escape closes a dialog with a cross, even if its opener does nothing', async () => {
  const request = { useZI2Dodeve: false, type: 2, msg: '要<b>举手</b>吗？', rightCloseBtn: {} };
  // A function cannot pass through JSON, so the button with its handler is added as code.
  const dialog = await open(
    `dialog({ ...${json(request)}, closeBtn: { text: '不', onClick: () => heard.push('no') } })`,
  );
  // Here the message is treated as markup: the bold tags do not show up in the text.
  await dialog.sees('要举手吗？');
  // Half-transparent black over the white page: 255 / 2 is about 127, or 7f in each channel.
  await colourAt(20, 20).toBe('#7f7f7f');
  await room.client.press(dialog.pageId, 'Escape');
  await dialog.ring(1000);
  await isClear();
  // Escape has to run the close button's handler, and exactly once.
  expect(await run('heard')).toEqual(['no']);
});
