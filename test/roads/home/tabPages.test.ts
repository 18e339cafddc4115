// The three pages of the left navigation, as a pupil uses them at the demo school.
import { PNG } from 'pngjs';
import { beforeAll, expect, onTestFinished, test } from 'vitest';
import type { Answer, Answerer } from '@school/answers';
import { startSchool } from '@school/server';
import { given } from '@school/services/envelope';
import { formFields, formParts } from '@school/services/form';
import { atSchool, changes, lessonById, now, roomAddress, secondsOf } from '@school/world';
import { homeWindow, patience, schoolOfFile } from '@test/support/home';
import { type HomeApp, startHomeApp } from './homeApp';

const TIMETABLE = '/study/learn/lmclasstimetable';
const COURSES = '/teachcourse/velk/lmcourselist';

/**
 * All tests here share this school and the one app, so a test begins on the page where the one
 * before it stopped, unless it reloads. What a test changes at the school is therefore taken back
 * when it finishes.
 */
const school = await schoolOfFile(startSchool);
let app: HomeApp;
// Most of the time, this pupil's calendar is a day behind the school's.
beforeAll(async () => void (app = await startHomeApp(school, { env: { TZ: 'America/New_York' } })));

/**
 * `school.answer` returns the function that removes the rule again. Handing it to `onTestFinished`
 * keeps the rule from reaching the next test.
 */
const answer = (path: string, how: Answer | Answerer) => onTestFinished(school.answer(path, how));
const asked = (path: string) => school.requests.filter((request) => request.path === path);
/**
 * Gives code for the page, not an element: `one('.strip')` becomes
 * `document.querySelector(".strip")`. It can be built into longer expressions, and the quoting
 * allows selectors that contain quotes themselves.
 */
const one = (selector: string) => `document.querySelector(${JSON.stringify(selector)})`;
const texts = (selector: string) =>
  app.run<string[]>(`[...document.querySelectorAll(${JSON.stringify(selector)})].map((one) => one.textContent.trim())`);

test('the first page turns its banners, opens one, and fetches other works', async () => {
  const { person } = app;
  // Which banner is shown depends on time. As long as the pointer is over them, only the arrows change it.
  const carousel = `${one('.swiper')}.swiper`;
  await person.clicks('下一张');
  await app.until(`!${carousel}.animating`);
  // One step back from the current banner. Adding 2 before taking the remainder of 3 avoids a
  // negative index: from banner 0 it gives 2, from banner 1 it gives 0.
  const shown = ((await app.run<number>(`${carousel}.realIndex`)) + 2) % 3;
  await person.clicks('上一张');
  // `parseInt` reads the number at the start of the translation and drops its unit, so the third
  // banner, index 2, needs 200.
  await app.until(`!${carousel}.animating && parseInt(${one('.scrollbar div')}.style.translate) === ${shown * 100}`);
  // The labels count from 1, the indexes from 0.
  await person.clicks(`活动 ${shown + 1}`);
  await school.waitFor(`/article/${['fractions', 'space', 'reading'][shown]}`);
  await person.clicks('返回');
  await person.clicks('换一批');
  await person.sees('口算机器人');
  expect(await person.reads()).not.toContain('飞向火星');
  await person.clicks('刷新页面');
  await person.sees('飞向火星');
});

test('the day strip and the timeline follow each other, and keep their place while the pupil is away', async () => {
  // Days are counted from today at the school, not in the pupil's time zone. Negative numbers are
  // past days.
  const day = (days: number) => atSchool(now()).add(days, 'day');
  const area = one('.anchor-scroll .area');
  const group = (days: number) => one(`[data-id="${day(days).format('YYYY-MM-DD')}"]`);
  // Waits until the strip and the timeline agree on a day. `middle` is the scroll position that
  // centres the day in the strip: a day 60 wide at 300, in a strip 400 wide, gives 300 + (60 -
  // 400) / 2 = 130. It is limited to 0 and to the end of the strip, where a day cannot be centred.
  // The day's group must stand 10 pixels below the top of the timeline, and both comparisons leave
  // room for rounding.
  const standsAt = (days: number) =>
    app.until(`(() => {
      const [day, strip] = [${one('.day[aria-pressed=true]')}, ${one('.strip')}];
      const middle = Math.min(day.offsetLeft + (day.clientWidth - strip.clientWidth) / 2, strip.scrollWidth - strip.clientWidth);
      const isAtTop = Math.abs(${group(days)}.offsetTop - ${area}.scrollTop - 10) < 2;
      return day.id === ${group(days)}.dataset.id && isAtTop && Math.abs(Math.max(middle, 0) - strip.scrollLeft) < 2;
    })()`);

  await app.person.clicks('学习');
  await standsAt(0);
  expect(await app.run(`${group(0)}.textContent`)).toContain(lessonById(7001)!.name);
  // The label has the year only if that day falls in another year than today, as at the end of
  // December.
  await app.person.clicks(day(3).format(day(3).year() === day(0).year() ? 'M月DD日' : 'YYYY年M月DD日'));
  await standsAt(3);
  // Now the other direction: the timeline is scrolled, and the strip has to follow.
  for (const days of [7, -2]) {
    await app.run(`${area}.scrollTo({ top: ${group(days)}.offsetTop - 10, behavior: 'smooth' })`);
    await standsAt(days);
  }
  await app.person.clicks(lessonById(7002)!.name);
  await expect.poll(app.route).toBe('/course-detail?courseId=710&lessonId=7002&routeName=StudyCenter');
  await app.person.clicks('返回');
  // Day -2 was the last place before the lesson was opened, so coming back must not jump to today.
  await standsAt(-2);
});

test('cut names are shown whole under the pointer, and names in the filter are not cut', async () => {
  const names = ['分月饼', '从生活中的分数到百分数的互相转化，以及它们在购物打折和天气预报里的样子'];
  const today = { exactDate: now(), lmLessonList: names.map((subTitle) => ({ lmCardInfo: { subTitle } })) };
  answer(TIMETABLE, given({ todayDate: today.exactDate, lmDateLessonList: [today] }));
  const terms = ['全部', '2026-2027学年秋季学期', '2026-2027学年寒假班'];
  // The second parameter of `map` is the index, so the options get the values 0, 1 and 2.
  const optionList = terms.map((showName, values) => ({ showName, values }));
  const outline = { lmJumpInfo: {}, lmSelectList: [{ selectName: 'term', showName: '学期', optionList }] };
  answer('/teachclass/lumera/outline', given(outline));
  await app.reload('/study-center/index');
  await app.person.sees(names[0]);

  const titles = [];
  for (const n of names.keys()) {
    const name = `document.querySelectorAll('.lesson-card h4')[${n}]`;
    const { x, y } = await app.run<DOMRect>(`${name}.getBoundingClientRect().toJSON()`);
    // The point lies 9 pixels inside the heading's corner, so that the pointer is over the heading
    // and not on its edge.
    await app.client.do('mouse', { window: app.window, x: x + 9, y: y + 9, type: 'move' });
    await app.until(`${name}.matches(':hover')`);
    titles.push(await app.run(`${name}.title`));
  }
  // A name that fits gets no title, since the pointer would only repeat what can be read already.
  expect(titles).toEqual(['', names[1]]);

  await app.person.clicks('学期');
  // Content wider than its box means that the name is cut. The code counts such items, and 0 is
  // expected.
  const cut = `[...document.querySelectorAll('.menu-item')].filter((one) => one.scrollWidth > one.clientWidth).length`;
  expect([await texts('.menu-item'), await app.run(cut)]).toEqual([terms, 0]);
});

test('the course list joins short pages, loads more at its end, and ignores late answers to old filters', async () => {
  // As long as this is set, it takes the place of every course list that the school would send.
  let fault: Answer | undefined;
  let release = (): void => {};
  // A promise runs its function at once, so `release` is the real one before the first request can
  // come.
  const isHeld = new Promise<void>((done) => (release = done));
  // Pages have 8 courses and are named by subject and position. The first request has an empty
  // offset, which `Number` turns into 0. Subject -1 has more after the offsets 0, 8 and 16, but
  // not after 24, which makes 32 courses. Any other subject ends after one page, and subject 1
  // waits for `release`.
  answer(COURSES, async ({ query }) => {
    const [from, subject] = [Number(query.lastOffsetFlag), query.subjectId];
    const lmclCourseList = Array.from({ length: 8 }, (_, n) => ({ lmclCardInfo: { title: `${subject}/${from + n}` } }));
    if (subject === '1') await isHeld;
    return fault ?? given({ lmclCourseList, offsetFlag: from + 8, hasMore: subject === '-1' && from < 24 });
  });
  const titles = () => texts('.course-card .title');
  const numbered = (subject: number, length: number) => Array.from({ length }, (_, n) => `${subject}/${n}`);
  const list = one('.course-list');

  await app.reload('/study-center/index');
  await app.until(`${list} !== null`);
  // The titles are read once, without polling, so the list may not appear before its first three
  // pages are joined.
  expect(await titles()).toEqual(numbered(-1, 24));
  expect(asked(COURSES).map(({ query }) => query.lastOffsetFlag)).toEqual(['', '8', '16']);

  fault = { status: 500 };
  await app.run(`${list}.scrollTop = 1e6`);
  await app.person.sees('加载异常，上拉重试');
  // The fault has to go before the next scroll, because that scroll repeats the request. It then
  // brings the courses 24 to 31.
  fault = undefined;
  await app.run(`${list}.scrollTop = 1e6`);
  await expect.poll(titles).toEqual(numbered(-1, 32));

  await app.run(`${list}.scrollTop = 700`);
  await app.person.clicks('我的');
  await app.person.clicks('学习');
  await app.until(`${list}?.scrollTop === 700`);

  await app.person.clicks({ role: 'tab', name: '语文' });
  // The request for the old filter must have reached the school before the filter changes again,
  // or no late answer would exist.
  await school.waitFor(/subjectId=1/);
  await app.person.clicks({ role: 'tab', name: '数学' });
  await expect.poll(titles).toEqual(numbered(2, 8));
  release();
  // The browser lists a request among its resources when it has ended. Without this wait, the
  // check below could pass before the late answer arrives.
  await app.until(`performance.getEntriesByType('resource').some(({ name }) => name.includes('subjectId=1'))`);
  expect([await titles(), await app.run(`${list}.scrollTop`)]).toEqual([numbered(2, 8), 0]);
});

test('a feedback arrives with its two pictures', async () => {
  const { person } = app;
  const problem = '上课的时候，老师的声音有时候会断断续续的，请看图片。';
  // The widths differ, so that the thumbnails show which picture is which and in what order they
  // stand.
  const pictures = [8, 16].map((width) => PNG.sync.write(new PNG({ width, height: 8 })));
  await person.clicks('我的');
  await person.clicks('意见反馈');
  await person.clicks('问题类别');
  await person.clicks('故障反馈');
  await person.types('问题描述', problem);
  // This does what the system's file picker would do, which the test cannot click.
  await app.run(`{
    const chosen = new DataTransfer();
    for (const bytes of ${JSON.stringify(pictures.map((png) => [...png]))})
      chosen.items.add(new File([new Uint8Array(bytes)], '截图.png', { type: 'image/png' }));
    Object.assign(${one('[type=file]')}, { files: chosen.files }).dispatchEvent(new Event('change'));
  }`);
  await app.until(`[...document.querySelectorAll('.thumbnail img')].map((one) => one.naturalWidth).join() === '8,16'`);
  await person.clicks('提交');
  await person.sees('信息提交成功');

  const files = formParts(await school.waitFor(/uploadfeedback/)).filter(({ filename }) => filename);
  // `Object.entries` of an array gives the indexes as text, so the two files must be sent under
  // the names `0` and `1`, with unchanged bytes.
  expect(files.map(({ name, content }) => [name, content])).toEqual(Object.entries(pictures));
  const fields = formFields(await school.waitFor(/problemfeedback/));
  expect(fields).toMatchObject({ type: '2', content: problem, os: 'stuwin', deviceType: 'pc' });
  expect(JSON.parse(fields.pictures)).toHaveLength(2);
});

test('a lesson begins before the pupil’s eyes, a double click opens one class, and a failed reload changes nothing', async () => {
  const { client, person } = app;
  // A full minute that lies at least 60 and less than 120 seconds ahead. At second 130, 130 / 60 +
  // 1 is about 3.17, which is rounded up to 4 and gives second 240.
  const start = Math.ceil(now() / 60 + 1) * 60;
  changes.starts.set(7001, start);
  onTestFinished(() => void changes.starts.clear());
  onTestFinished(() => void (changes.clockAhead = 0));
  const lesson = lessonById(7001)!;
  // The page of the previous test may still be asking for the timetable.
  await app.reload();
  // The counts below begin here, without the requests of the reload.
  school.requests.length = 0;
  // When the page asks for the first time, it is three seconds too early.
  const undo = school.answer(TIMETABLE, () => {
    // Adds the distance from the school's present time to three seconds before the start, on top
    // of what the clock is ahead already.
    changes.clockAhead += start - 3 - now();
    // The rule removes itself during its first call. Otherwise the second request would set the
    // clock back to before the start.
    undo();
    return undefined;
  });
  await person.clicks('学习');
  await app.until(`${one('.live .button')} !== null`);
  // One request came too early and one when the lesson began. More would mean that the page asks
  // without need.
  expect(asked(TIMETABLE)).toHaveLength(2);
  // From here on the timetable fails, which the reload at the end of this test relies on.
  answer(TIMETABLE, { status: 500 });
  // The page's mask would catch a second click of the mouse, so the script makes it.
  await app.run(`${one('.live .button')}.addEventListener('click', ({ currentTarget }) =>
    setTimeout(() => currentTarget.click()), { once: true })`);
  await person.clicks('去上课');
  const room = await client.waitFor(
    async () => (await client.windows()).find(({ url, visible }) => visible && url.startsWith(roomAddress(lesson)!)),
    patience,
  );
  // One entry of each kind shows that the second click did not open the class again.
  expect(await app.journal('GetCourseInfo', 'GoClassRoom')).toEqual([
    ['GetCourseInfo', JSON.stringify({ courseId: lesson.course.id, lessonId: lesson.id })],
    ['GoClassRoom', JSON.stringify({ enter: roomAddress(lesson) })],
  ]);
  // The home window is hidden, not closed, while the class is open, and keeps its id.
  await client.waitFor(async () => (await client.windows()).some(({ id, visible }) => id === app.window && !visible));
  await client.do('close', { window: room.id });
  await homeWindow(client);

  school.requests.length = 0;
  await person.clicks('我的');
  await person.clicks('学习');
  await school.waitFor(TIMETABLE);
  // The failed answer must have reached the page first, as the lesson was visible before it too.
  await app.until(`performance.getEntriesByType('resource').some((one) => one.responseStatus === 500)`);
  await person.sees(lesson.name);
});

test('in the morning the page knows the day and a new course, though the school did not answer at midnight', async () => {
  const { person } = app;
  const entries = ['古诗', '分数'].map((title, n) => ({
    lmclCourseInfo: { courseId: n + 1 },
    lmclCardInfo: { title },
  }));
  // The pupil begins with the second course only. The rule below reads this array at each request,
  // so a later change to it shows in the next answer.
  const bought = entries.slice(1);
  answer(COURSES, () => given({ lmclCourseList: bought, offsetFlag: 1, hasMore: false }));
  const today = () => atSchool(now()).format('YYYY-MM-DD');
  const shownDay = () => app.run(`${one('.timeline-item.active')}?.dataset.id`);
  onTestFinished(() => void (changes.clockAhead = 0));
  const midnight = secondsOf(atSchool(now()).add(1, 'day').startOf('day'));
  // Sets the school's clock to ten seconds before midnight, so that the day changes while the page
  // is open.
  changes.clockAhead += midnight - 10 - now();
  const yesterday = today();
  await app.reload('/study-center/index');
  await app.until(`${one('.timeline-item.active')} !== null`);
  expect(await shownDay()).toBe(yesterday);

  // The page waits for one to two minutes between its requests.
  await app.run(
    `{ const start = setTimeout; setTimeout = (work, ms, ...rest) => start(work, ms >= 60_000 ? ms / 60 : ms, ...rest); }`,
  );
  const worksAgain = school.answer(TIMETABLE, { status: 500 });
  school.requests.length = 0;
  // With the shortened timers, a wait of 90 seconds takes 1.5. A third request shows that the page
  // goes on asking after failures.
  await expect.poll(() => asked(TIMETABLE).length, { timeout: 40_000 }).toBeGreaterThan(2);
  // Dates written as year, month and day compare as text in their order in time. The school's day
  // has changed, but the page has not been told.
  expect([await shownDay(), today() > yesterday]).toEqual([yesterday, true]);
  worksAgain();
  await expect.poll(shownDay).toBe(today());

  expect(await texts('.course-card .title')).toEqual(['分数']);
  // The course is added while the list is on show, so the page learns of it when the pupil comes
  // back to it.
  bought.unshift(entries[0]);
  await person.clicks('我的');
  await person.sees('意见反馈');
  await person.clicks('学习');
  await expect.poll(() => texts('.course-card .title')).toEqual(['古诗', '分数']);
});

test('signing out asks for confirmation, and then removes everything about the pupil', async () => {
  const { person } = app;
  await person.clicks('我的');
  await person.clicks('退出登录');
  await person.clicks('取消');
  // Cancelling must not reach the client at all, so its journal is still empty here.
  expect(await app.journal('LogOut')).toEqual([]);
  await person.clicks('退出登录');
  await person.clicks('确认');
  await person.sees('未登录');
  await app.called('LogOut');
  expect(await app.storage()).not.toHaveProperty('is_login');
  await person.clicks('学习');
  await person.sees('你还没有登录哦～');
});
