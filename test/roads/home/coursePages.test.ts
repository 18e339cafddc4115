// From the calendar to a course and into its class, and the pages that open over the home window.
import { readFile, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { chunk } from 'lodash-es';
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { startSchool } from '@school/server';
import { mediaAddress } from '@school/services/coursePages';
import { atSchool, lessonById, now, pupil, roomAddress } from '@school/world';
import { clientPath } from '@test/support/clientSystem';
import { testFolder } from '@test/support/tracks';
import { longPdf } from '@test/support/longPdf';
import { logsOf, patience, schoolOfFile } from '@test/support/home';
import { sdkScript } from '@test/support/sdks';
import { type HomeApp, startHomeApp } from './homeApp';

vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

const school = await schoolOfFile(startSchool);
const bridge = await sdkScript('bridge/index', 'bridge');
// The framed page in a later test loads this script by its address.
school.answer('/bridge.js', { body: bridge, headers: { 'content-type': 'text/javascript' } });

let app: HomeApp;
beforeAll(async () => {
  // Not all hosts of the demo school serve pages: one keeps what pupils upload.
  const schoolHosts = ['www', 'course', 'api', 'static'].map((name) => `${name}.korvani.test`);
  app = await startHomeApp(school, { runtime: { schoolHosts } });
});

const COURSE = '/course-detail?courseId=710&lessonId=7101';
const press = (name: string) => app.person.clicks({ role: 'button', name });
/**
 * This also holds for something that never appeared, so a test should see the element first if its
 * closing matters.
 */
const isGone = (selector: string) => app.until(`!document.querySelector('${selector}')`);

/** Scrolls to a page of the open PDF and waits until its upper part shows something dark. */
async function readPage(page: number): Promise<void> {
  // Pages count from 0, so 2 is the third one.
  const place = `document.querySelectorAll('.pages > div')[${page}]`;
  await app.until(`Boolean(${place})`);
  await app.run(`${place}.scrollIntoView()`);
  // A page without a canvas gives undefined, which lets the wait go on instead of failing.
  const upperPart = `${place}.querySelector('canvas')?.getContext('2d').getImageData(0, 0, 500, 250)`;
  await app.until(`${upperPart}?.data.some((value) => value < 99)`);
}

const framedText = `document.querySelector('iframe').contentDocument.body.innerText`;

/**
 * The reload drops what earlier tests left on the page, and makes it ask the school again.
 */
async function openCourse(): Promise<void> {
  await app.reload();
  await app.push(COURSE);
  await app.person.sees('看回放');
}

/** Opens a course with these buttons in its header. Each opens an address. */
async function openCourseWith(buttons: Record<string, string>): Promise<void> {
  const data = { lmFuncBtnInfo: Object.entries(buttons).map(([text, url]) => ({ text, url, show: true })) };
  // school.answer returns the function that takes the answer back, so it lasts until the end of
  // the test. It has to be in place before the reload. A test may call this twice, and then the
  // later buttons must be the ones that count.
  onTestFinished(school.answer('/study/course/preview', { body: { errNo: 0, data } }));
  await app.reload();
  await app.push(COURSE);
}

async function openPage(url: string): Promise<void> {
  await openCourseWith({ 打开: url });
  await press('打开');
}

test('the guide video plays, and the contact cards and a report open and return to the course', async () => {
  await openCourse();
  await press('去观看');
  // Playing must be past the first second, or the check after the error could not tell going on
  // from starting again.
  await app.until('document.querySelector("video").currentTime > 1 && !document.querySelector(".dialog-loading")');
  // The system's sound service restarts. The browser gives up, and the video goes on where it was.
  await app.run(`video = document.querySelector('video');
    video.addEventListener('seeked', () => (wentOnAt = video.currentTime));
    Object.defineProperty(video, 'error', { value: { code: 3, message: 'AUDIO_RENDERER_ERROR' }, configurable: true });
    video.dispatchEvent(new Event('error'));
    delete video.error;`);
  // wentOnAt is set when a seek ends. A value of at least 1 means that the player returned to its
  // place and did not start from 0.
  await app.until('window.wentOnAt >= 1 && !document.querySelector(".vjs-error")');
  // The position is set between two seconds to fix how it is reported: 12.9 must be sent as 12.
  await app.run('document.querySelector("video").pause(); document.querySelector("video").currentTime = 12.9');
  await app.until('document.querySelector("video").currentTime > 12 && !document.querySelector("video").seeking');
  await press('关闭');
  // The request is sent when the video closes, so it is looked for after the click.
  const watched = await school.waitFor(({ query }) => query.name === 'GUIDE_VIDEO');
  expect(watched.query).toMatchObject({ lesson_Id: '7101', duration: '12', 'duration-total': '20' });
  await isGone('video');

  await press('添加老师');
  await app.person.sees('班主任：唐老师');
  await app.until('document.querySelector(".code").naturalWidth');
  await press('关闭');
  await press('更多');
  await press('关注公众号');
  await app.person.sees('微信：korvani');
  await press('关闭');

  await press('去查看');
  await app.until(`${framedText}.includes('小满的课堂报告')`);
  // The frame is half as wide as the window. offsetWidth ignores transforms, so this is the width
  // that the report is laid out for.
  expect(await app.run('innerWidth / document.querySelector("iframe").offsetWidth')).toBeCloseTo(2);
  await press('返回');
  await isGone('.web-page-overlay');
  // The overlays have not changed the route, so returning needs no navigation.
  expect(await app.route()).toBe(COURSE);
});

test('each kind of material opens from its course, and one in a nested folder is saved where the pupil says', async () => {
  await openCourse();
  await press('课程资料');
  await press('【预习】分数讲义');
  for (const page of [0, 2]) await readPage(page);
  // A mask that is fading out already has the class gone, and counts as closed.
  await isGone('.loading-mask:not(.gone)');
  await press('关闭');

  await press('分数小海报');
  // An image has a natural width once it has loaded, so the next steps do not turn an empty one.
  await app.until('document.querySelector(".image-preview img[src$=png]").naturalWidth');
  await press('旋转');
  // The drag goes 400 to the right and 40 down. The picture follows just the 40, because it has no
  // room to move sideways.
  const place = { window: app.window, x: 500, y: 300 };
  await app.client.do('mouse', { ...place, type: 'down' });
  await app.client.do('mouse', { ...place, x: 900, y: 340, type: 'drop' });
  // After turning it, the picture is as high as the window, and narrower than the space for it.
  await app.until('document.querySelector(".image-preview img").style.translate === "0px 40px"');
  // A swipe adds to the position so far: 40 - 50 = -10.
  await app.client.do('swipe', { ...place, right: 0, down: -50 });
  await app.until('document.querySelector(".image-preview img").style.translate === "0px -10px"');
  await press('关闭');

  await press('上课前听一听');
  await app.until('document.querySelector("audio").duration');
  // The click lands in the middle of the bar, which should take the sound to half of its length.
  await app.person.clicks('进度');
  const share = await app.until('((audio) => audio.currentTime / audio.duration)(document.querySelector("audio"))');
  expect(share).toBeCloseTo(0.5, 1);
  // The point is 9 pixels inside the thumb, so that the drag takes hold of it and not of the bar.
  const [x, y, width] = await app.run<number[]>(`((bar, thumb) => [thumb.x + 9, thumb.y + 9, bar.width])(
    ...['[aria-label=进度]', '[aria-label=进度] .thumb'].map((one) => document.querySelector(one).getBoundingClientRect()))`);
  // A quarter of the width to the right moves the position from 0.5 to 0.75. The small step down
  // shows that the drag need not be exactly level.
  await app.client.do('swipe', { window: app.window, x, y, right: width / 4, down: 5 });
  await expect
    .poll(() => app.run('((audio) => audio.currentTime / audio.duration)(document.querySelector("audio"))'))
    .toBeCloseTo(0.75, 1);
  // Playing starts at three quarters, so the end comes after the last quarter.
  await press('播放');
  await app.until('document.querySelector("audio").ended');
  await press('关闭');

  await press('导学视频「折一折」');
  await press('播放视频');
  await app.until('document.querySelector("video").currentTime > 0');
  await press('关闭');
  await isGone('video');

  const list = 'document.querySelector(".materials ul")';
  // This makes the list as short as in a low window.
  await app.run(`${list}.style.maxHeight = '200px'; ${list}.scrollTop = 90`);
  await press('第3节 同分母分数的加法');
  await app.person.sees('板书');
  await press('返回');
  // Going back to the outer folder must restore the list near its old position, and not at the
  // top.
  await app.until(`${list}.scrollTop > 50`);
  await press('课后拓展');
  await press('复习资料（选做）');
  await app.person.sees('单元复习');
  const folder = await testFolder();
  // A file with the same name is already there, so the download has to choose another name and
  // leave this one alone.
  await writeFile(join(folder, '单元复习《分数》.pdf'), 'with notes of the pupil');
  const asked = async () => (await app.client.do('dialogs')).length;
  const before = await asked();
  // The first round closes the picker without a choice, and the second picks the folder. Each
  // round waits for its own dialog, so that the second answer cannot be used up by the first
  // click.
  for (const [n, answer] of [null, clientPath(folder)].entries()) {
    await app.client.do('dialog', { answer });
    await press('下载');
    await expect.poll(asked).toBe(before + n + 1);
  }
  const path = join(folder, '单元复习《分数》 (1).pdf');
  await app.person.sees(`已保存到 ${clientPath(path)}`);
  // Comparing both files as base64 covers each byte of them.
  expect(await readFile(path, 'base64')).toBe(await readFile('school/media/handout.pdf', 'base64'));
  expect(await readFile(join(folder, '单元复习《分数》.pdf'), 'utf8')).toBe('with notes of the pupil');
  // Closing the folder picker is no error.
  expect((await app.client.do('dialogs')).slice(before).map(({ type }) => type)).toEqual(['folder', 'folder']);
});

test('a document of a thousand pages shows its first one at once, and holds only those near the view', async () => {
  onTestFinished(school.answer('/media/handout.pdf', { body: longPdf(1000) }));
  await openCourse();
  await press('课程资料');
  await press('【预习】分数讲义');
  // The jumps go from the start to the middle and the end, so pages from both earlier places would
  // still be held if nothing were released.
  for (const page of [0, 500, 999]) await readPage(page);
  // The result is the list of page numbers that have content: an empty page gives an empty array,
  // which flatMap drops.
  const held = `[...document.querySelectorAll('.pages > div')].flatMap((page, n) => (page.firstChild ? n : []))`;
  // The page may hold what fits into the view and the space around it, which is about three.
  expect(await app.run<number[]>(held)).toSatisfy((pages: number[]) => pages.length < 5 && pages.every((n) => n > 900));
  await press('关闭');
});

test('the pupil is told if a material is damaged or missing, and the page can be used afterwards', async () => {
  onTestFinished(school.answer(/media\/(poster|sound|guide)/, { status: 404 }));
  // The file starts like a PDF and then breaks off, so it arrives without an error and fails when
  // it is opened.
  onTestFinished(school.answer('/media/handout.pdf', { body: Buffer.from('%PDF-1.4 and nothing more') }));
  await openCourse();
  await press('课程资料');
  for (const [name, news] of [
    ['【预习】分数讲义', '文件打不开'],
    ['分数小海报', '图片加载失败'],
    ['上课前听一听', '文件打不开'],
    ['导学视频「折一折」', '无法'],
  ]) {
    await press(name);
    await app.person.sees(news);
    // The mask must go away after a failure too, or it would cover the button that closes the
    // panel.
    await isGone('.loading-mask:not(.gone)');
    await press('关闭');
    // The next material is opened from the same list, so this panel has to be closed first.
    await isGone('.preview-panel, .image-preview');
  }
  // The page is tried with no address at all, and with a video that the answer above turns into a
  // 404.
  for (const videoUrl of ['', mediaAddress('guide.mp4')]) {
    await app.push(`/course-detail/daoxue-video?courseId=710&videoUrl=${videoUrl}`);
    await app.person.sees('无法');
    await isGone('.dialog-loading');
    await press('关闭');
    await isGone('video');
  }
});

test('the pupil is told why a material cannot be saved, and can save the next one', async () => {
  const full = await testFolder();
  // Writing to /dev/full fails as on a full disk. The link has the name under which the client
  // stores an unfinished download, so the download ends up there.
  await symlink('/dev/full', join(full, '【预习】分数讲义.pdf.partial'));
  await openCourse();
  await press('课程资料');
  async function saveIn(folder: string): Promise<string | undefined> {
    // Two dialogs follow: the folder picker at index length, and the message at length + 1. Both
    // answers are given before the click, and 0 is the one for the message.
    const { length } = await app.client.do('dialogs');
    for (const answer of [clientPath(folder), 0]) await app.client.do('dialog', { answer });
    await press('下载');
    return (await app.client.waitFor(async () => (await app.client.do('dialogs'))[length + 1])).message;
  }
  expect(await saveIn(full)).toContain('存储空间不足');
  expect(await saveIn('/proc')).toContain('文件无法保存到这里');
  // This comes after the first two attempts, because those need a file that loads and fail when it
  // is written.
  onTestFinished(school.answer('/media/handout.pdf', { status: 404 }));
  // The folder is a good one this time, so the message can come just from the missing file.
  expect(await saveIn(await testFolder())).toContain('下载异常');
});

test('the list starts at the selected card, and keeps its position while the pupil is in another area', async () => {
  await openCourse();
  const list = 'document.querySelector(".segment-list")';
  const top = (element: string) => `${element}.getBoundingClientRect().top`;
  // The selected card starts 4 pixels below the top of the list, with less than half a pixel of
  // tolerance.
  expect(await app.run(`${top('document.querySelector(".selected")')} - ${top(list)}`)).toBeCloseTo(4, 0);
  // The browser reports scrolling a little later. Leaving before that event could mean that the
  // page never learns the new position.
  await app.run(`new Promise((done) => (${list}.onscroll = () => done(), ${list}.scrollTop = 120))`);
  await app.push('/about-us');
  await app.person.sees('版本号');
  await press('返回');
  await app.until(`${list}.scrollTop === 120`);
});

test('a course with two thousand lessons opens at the selected one, and builds only those near the view', async () => {
  const lessons = Array.from({ length: 2000 }, (_, n) => ({ lessonId: n + 1, title: `第${n + 1}课` }));
  // This gives 20 sections of 100 lessons. Lesson 1234 is the 34th card of the section with index
  // 12, far from the start.
  const lmSectionList = chunk(lessons, 100).map((lmCardList, index) => ({ index, lmCardList }));
  onTestFinished(school.answer('/study/course/preview', { body: { errNo: 0, data: { lmSectionList } } }));
  await app.reload();
  await app.push('/course-detail?courseId=710&lessonId=1234');
  const [list, selected] = ['.segment-list', '.selected'].map((selector) => `document.querySelector('${selector}')`);
  const distance = `${selected}.getBoundingClientRect().top - ${list}.getBoundingClientRect().top`;
  // The card may not be drawn yet, so its existence is checked before its position is measured.
  await app.until(`${selected} && Math.abs(${distance} - 4) < 1`);
  // The browser limits the value to the largest possible one, so this goes to the end of the list.
  await app.run(`${list}.scrollTop = 1e6`);
  await app.person.sees('第2000课');
  // Both ends of the way have been visited by now, and still less than a tenth of the cards may
  // exist.
  expect(await app.run('document.querySelectorAll(".segment-card").length')).toBeLessThan(200);
});

test('a framed page of the school can ask who the pupil is, handle the back button, and close itself', async () => {
  // The page announces that it handles the back button itself, and stores the action of the last
  // message that it receives.
  const script = `onmessage = ({ data }) => (heard = data.action); parent.postMessage({ action: 'intercept' }, '*')`;
  school.answer('/framed', { body: `<div></div><script src="/bridge.js"></script><script>${script}</script>` });
  await openPage(school.url('www', '/framed'));
  // The code runs inside the frame and is repeated until its result is truthy. Calls that have an
  // effect therefore end in ', 1', so that they run once.
  const inFrame = (code: string) => app.until(`frames[0].eval(${JSON.stringify(code)})`);
  expect(await inFrame('bridge.hybrid("getuserinfo")')).toEqual({ uid: pupil.uid });
  await press('返回');
  // The page gets the message, and its overlay stays open, since the steps below still use the
  // frame.
  expect(await inFrame('heard')).toBe('sendBack');

  await inFrame(
    `parent.h5PluginAction('openReport', { url: '${school.url('www', '/course/report?lessonId=7101')}' }), 1`,
  );
  await school.waitFor('/course/report');
  // Emptying the list makes sure that the next wait is met by the reload and not by the first
  // opening.
  school.requests.length = 0;
  await press('刷新');
  await school.waitFor('/course/report');
  await press('关闭');
  await isGone('.report-overlay');

  await inFrame(`parent.h5PluginAction('webCacheFinishPage', { finishPage: '1' }), 1`);
  await isGone('.web-page-overlay');
  // The requests were emptied before the refresh, so this one was made after it.
  await school.waitFor('/frontcourse/pc/student/userinfodetail');
});

test('a page from outside the school is shown, has no page API, and can handle the back button', async () => {
  // The page reports through a request what it heard and which type KCefClient has there. The test
  // can then read both from the school without looking into a frame of another site.
  const script = `onmessage = ({ data }) => {
      fetch('/told?' + new URLSearchParams({ heard: data.action, client: typeof KCefClient }));
    };
    parent.postMessage({ action: 'intercept' }, '*')`;
  school.answer('/stranger', { body: `<p>Hello</p><script>${script}</script>` });
  await openPage(school.url('elsewhere', '/stranger'));
  await press('返回');
  // typeof gives 'undefined' for a name that does not exist, so the page has no such object.
  expect((await school.waitFor('/told')).query).toEqual({ heard: 'sendBack', client: 'undefined' });
});

test('the home page opens a room only for a framed page that may open one itself', async () => {
  const uploads = 'https://upload.korvani.test';
  // The address names the page that asks, so the journal tells whose wish was granted.
  const room = (asker: string) => `${uploads}/room-of-${asker}`;
  /** The page asks for a room, and closes itself at once. */
  const script = (asker: string) => `
    const wish = { action: 'openPlayback', url: '${room(asker)}', options: { integrateRoomCheck: 1 } };
    for (const message of [wish, { action: 'closePage' }]) parent.postMessage(message, '*');`;
  school.answer({ path: '/asks' }, ({ query }) => ({ body: `<div></div><script>${script(query.as)}</script>` }));
  school.answer({ path: '/leads' }, ({ query }) => ({ body: `<div></div><script>location = '${query.to}'</script>` }));
  school.answer('/moved', { status: 302, headers: { location: school.url('course', '/asks?as=moved') } });
  // The target has a query of its own, and encoding keeps it together as one value of to.
  const leading = (host: 'course' | 'elsewhere', to: string) => school.url(host, `/leads?to=${encodeURIComponent(to)}`);

  const [ofSchool, ofPartner] = [school.url('course', '/asks?as=school'), school.url('elsewhere', '/asks?as=partner')];
  // This page is on a school host, but a page from elsewhere led the frame there. It must be
  // refused even though its own address would be accepted.
  const brought = leading('elsewhere', school.url('course', '/asks?as=brought'));
  const refused = {
    drawing: `${uploads}/asks?as=drawing`,
    partner: ofPartner,
    'partner after school': leading('course', ofPartner),
    'school after partner': brought,
    'school after partner after school': leading('course', brought),
  };
  await openCourseWith({ ...refused, school: ofSchool });
  // The accepted page comes last, so a room opened for any page before it would already be in the
  // journal.
  for (const name of [...Object.keys(refused), 'school']) {
    await press(name);
    // The wait shows that the asking page was loaded, also after a detour. Emptying the list then
    // makes the next round wait for its own request.
    await school.waitFor({ path: '/asks' });
    school.requests.length = 0;
    // The page sends the wish before the message that closes it, and messages keep their order.
    // Once the overlay is gone, the wish has been dealt with.
    await isGone('.web-page-overlay');
  }
  await app.called('GoClassRoom');
  // Exactly one call is expected, and its address is that of the school's page.
  expect(await app.journal('GoClassRoom')).toEqual([['GoClassRoom', JSON.stringify({ enter: room('school') })]]);

  // A redirect from one school host to another does not take away the right to open a room.
  await openPage(school.url('www', '/moved'));
  expect(await app.called('GoClassRoom')).toEqual([JSON.stringify({ enter: room('moved') })]);
  // The client itself refuses rooms on hosts that do not serve the school's pages, whoever asks.
  await expect.poll(() => logsOf(app.client)).toContain('not a host of the school');
  expect((await app.client.windows()).filter(({ url }) => url.startsWith(uploads))).toEqual([]);
});

test.each([
  ['an error page of the school', 'www', { status: 404, body: 'Not here' }],
  ['a host that does not answer', 'elsewhere', { drop: true }],
  ['a page that refuses frames', 'elsewhere', { body: '<div>Home</div>', headers: { 'x-frame-options': 'DENY' } }],
] as const)('%s is told by a toast and leaves no overlay', async (_, host, answer) => {
  // The answer is withdrawn after each case, so the next one gets its own failure at the same
  // path.
  onTestFinished(school.answer('/broken', answer));
  await openPage(school.url(host, '/broken'));
  await app.person.sees('加载失败，请重试');
  // A loading mask that stays would block the course page just as an overlay would.
  await isGone('.web-page-overlay, .loading-mask');
});

test('the about page shows the version, and loads an agreement each time that it is opened', async () => {
  // The version is stored by the page at some point after its start, and the about page is opened
  // once it is there.
  await app.until('localStorage.versionName');
  await app.reload('/about-us');
  await app.person.sees('版本号：1.0.0');
  for (let openings = 0; openings < 2; openings++) {
    // The list is emptied before each opening, so the second round passes if the agreement is
    // requested again, and fails if the first copy is shown.
    school.requests.length = 0;
    await press('儿童用户隐私政策');
    await school.waitFor('/agreements/childPrivacy');
    await press('关闭');
  }
});

// This test is the last one, because the class stays open.
test('a lesson of the calendar is the selected one in its course, and its button opens the class', async () => {
  const lesson = lessonById(7002)!;
  const day = atSchool(lesson.start);
  await app.reload();
  await app.push('/study-center/calendar');
  // The calendar opens at the current month. One step back is enough as long as the lesson is no
  // older than the previous month.
  if (!day.isSame(atSchool(now()), 'month')) await press('上个月');
  await press(day.format('YYYY-MM-DD'));
  await app.person.clicks(lesson.name);
  await app.person.sees('课程列表');
  // The course has many lessons, so the selected card must carry the name of the one that was
  // clicked.
  await expect.poll(() => app.run('document.querySelector(".selected b")?.innerText')).toBe(lesson.name);

  await press('看回放');
  await app.called('GoClassRoom');
  // The order counts as well: the client is told of the course and lesson before the room is
  // opened.
  expect(await app.journal('GetCourseInfo', 'GoClassRoom')).toEqual([
    ['GetCourseInfo', '{"courseId":"710","lessonId":"7002"}'],
    ['GoClassRoom', JSON.stringify({ enter: roomAddress(lesson) })],
  ]);
  // The request comes from the class itself, so the room was not just asked for but has started to
  // load with the right lesson.
  await school.waitFor(({ path, query }) => path === '/api/class/enter' && query.lessonId === '7002', patience);
  await app.until('!document.querySelector(".loading-mask:not(.gone)")', patience);
});
