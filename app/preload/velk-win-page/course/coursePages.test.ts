// @vitest-environment jsdom
// Tests the pages of the study area in the application's real layout, with its real routes.
import { beforeAll, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { RouterView } from 'vue-router';
import { faults, late, mountPage, type Reply } from '@test/support/homePages';
import { enterClassroom } from '../shell/enterClassroom';
import { eventBus } from '../shell/eventBus';
import { $vd } from '../shell/monitoring/tracking';
import { router } from '../shell/router';
import { homeAppStore } from '../shell/store';
import { $openPage } from '../shell/webPage';
import { cellsOf, stepMonth } from './calendar/month';
import type { Action, CoursePreview, HeaderAction, LessonCard } from './detail/records';
import { setDeviceTested } from './device/deviceTested';
import { trackWatched } from './teacher/trackWatched';

// Entering a classroom is only recorded here. The calendar also calls `loadEndedFiles` when it is
// set up, so the mock needs both functions.
vi.mock('../shell/enterClassroom', () => ({ enterClassroom: vi.fn(), loadEndedFiles: vi.fn() }));
// Keeps the rest of the module real, since only the opening of a page has to be recorded.
vi.mock('../shell/webPage', async (real) => ({ ...(await real<object>()), $openPage: vi.fn() }));

/**
 * What a template shows when a missing field slips into its text. The last word catches `[object
 * Object]`.
 */
const ODD_WORDS = /undefined|null|NaN|object/;

// Loads the pages' scripts before the tests replace the clock.
beforeAll(async () => {
  // One visit after the other, because a new navigation cancels one that is still pending.
  for (const path of ['/course-detail/add-wx', '/study-center/calendar', '/about-us']) await router.replace(path);
}, 60_000);

// The module mocks live as long as the file, and `effects` compares all their calls, so calls of
// an earlier test would count. The login is restored because one test signs the pupil out.
beforeEach(() => {
  vi.clearAllMocks();
  homeAppStore.dispatch('setIsLogin', true);
});

/**
 * Navigates before it mounts, so the page finds its query at once. Tests change `replies` in place
 * to give later requests another answer, which is why the same object is handed to `mountPage` and
 * returned.
 */
async function open(path: string, replies: Record<string, Reply>) {
  const track = vi.spyOn($vd, 'track').mockReturnValue();
  await router.replace(path);
  const page = await mountPage(RouterView, replies, router);
  async function go(to: string): Promise<void> {
    await router.push(to);
    await page.pass();
  }
  return { ...page, replies, track, go, toast: () => page.text('.toast') };
}

describe('the course detail', () => {
  const FAILED = '诶呀，网络出错了，刷新试一下吧';
  const card = (lessonId: number, more?: LessonCard): LessonCard => ({ lessonId, title: `课${lessonId}`, ...more });
  // Numbers the sections from 1 in the order given: `course([a], [b])` has a in section 1 and b in
  // section 2.
  const course = (...sections: LessonCard[][]): CoursePreview => ({
    lmSectionList: sections.map((lmCardList, n) => ({ index: n + 1, lmCardList })),
  });
  // `query` follows `courseId=1`, so it has to begin with `&`.
  const detail = (preview: Reply, query = '') => open(`/course-detail?courseId=1${query}`, { preview });
  const [a, b, c] = [card(1), card(2, { isExpand: true }), card(3, { isExpand: true })];
  const unnumbered = { lmSectionList: [{ index: 1, lmCardList: [a] }, { lmCardList: [b] }] };

  // The last column counts the active points of the timeline. In these rows it follows the last
  // section with an expanded card and not the selection: with a, b and c in three sections, lesson
  // 1 is selected but three points are active. Without any expanded card it is 1.
  test.each([
    ['the lesson asked for, in front of the expanded ones', '&lessonId=1', course([a], [b], [c]), '课1', 3],
    ['the lesson asked for, behind an expanded one', '&lessonId=1', course([b], [a]), '课1', 1],
    ['the first expanded card', '', course([a], [b], [c], [a]), '课2', 3],
    ['the very first for an unknown lesson', '&lessonId=9', course([a, card(4)], [card(5)]), '课1', 1],
    ['one card if a section lacks its number', '', unnumbered, '课2', 2],
  ])('selects %s', async (_, query, preview, title, reached) => {
    const page = await detail(preview, query);
    // `text` joins all matches with `|`, so a single title also proves that just one card is
    // selected.
    expect([page.text('.selected b'), page.text('.process-content h2')]).toEqual([title, title]);
    expect(page.all('.timeline-item.active')).toHaveLength(reached);
  });

  // The answer takes 500 ms, so the mask can be seen before the failure replaces it. The two equal
  // records at the end are the first load and the press on 刷新.
  test.each(faults.slice(0, 3))('with %s it offers a refresh, and each try is tracked', async (_, fault) => {
    const page = await detail(late(500, fault), '&routeName=CourseCalendar');
    expect(window._loading).toBe(true);
    await page.pass(500);
    expect([page.text('.empty-state .text'), window._loading]).toEqual([FAILED, false]);
    page.replies.preview = course([a]);
    await page.click('刷新', '.empty-state');
    expect(page.text('.selected b')).toBe('课1');
    expect(page.track.mock.calls).toEqual(Array(2).fill(['GUG_004', { PageSource1: '1' }]));
  });

  // An answer without data is not a failure and has a text of its own. The second answer then
  // leaves out or nulls fields at each level, down to a section without cards.
  test('missing fields leave no odd words and no blank panel, and markup stays text', async () => {
    const page = await detail({ errNo: 0, data: null });
    expect(page.text('.empty-state .text')).toBe('这里什么都没有哦～');
    const lmExpandList = [{}, null, { isMinor: 1, lmBtn: null }, { type: 1, subTitle: '时', lmTimeList: [null] }];
    page.replies.preview = {
      lmCourseInfo: { courseName: '<b>课</b>' },
      lmFuncBtnInfo: [null, { show: true }],
      lmTeacherInfo: { lmTeacherList: [{}], lmAssistantList: null },
      lmSectionList: [{ lmCardList: [{ lmExpandList, lmTips: { title: '还剩' } }] }, { lmCardList: [{}] }, {}],
    };
    await page.go('/course-detail/add-wx?courseId=1');
    await page.click('关闭', '[role=dialog]');
    // The tags appear in the text, so they were not parsed as markup. None of the cards has a
    // lesson number, and still exactly one is selected.
    expect([page.text('.course-info h2'), page.all('.selected').length]).toEqual(['<b>课</b>', 1]);
    await page.go('/course-detail/add-wx?courseId=1');
    expect(page.text('.information > *')).toBe('班主任：|微信号：');
    expect(page.text()).not.toMatch(ODD_WORDS);
    // The tip has a title but nothing to go with it, so the title must not show either.
    expect(page.text()).not.toMatch(/还剩|更多$/);
  });

  // 课4 is the second card, and the reload brings 课5 in that place, so 课5 is selected although its
  // number differs.
  test('a reload keeps the selection by its place, and only a forced one may change the sections', async () => {
    const page = await detail(course([a, card(4)]));
    await page.click('课4');
    page.replies.preview = course([a, card(5)]);
    setDeviceTested();
    eventBus.$emit('checkDeviceFinish');
    await page.pass();
    expect(page.text('.process-content h2')).toBe('课5');
    // The flag of the finished device test goes along with the reload that `checkDeviceFinish`
    // causes.
    expect(page.asked('preview').map(({ deviceChecked }) => deviceChecked)).toEqual([0, 1]);

    // This answer has two sections where the page shows one. The reload after `closeIframe`
    // therefore leaves the old cards, and only the return of the network brings in the new ones.
    page.replies.preview = course([a], [b]);
    eventBus.$emit('closeIframe');
    await page.pass();
    expect(page.text('.segment-card b')).toBe('课1|课5');
    await page.setOnline(false);
    expect(page.text('.empty-state .text')).toBe(FAILED);
    await page.setOnline(true);
    expect(page.text('.segment-card b')).toBe('课1|课2');

    page.replies.preview = { lmCourseInfo: {} };
    eventBus.$emit('closeIframe');
    await page.pass();
    expect(page.text('.empty-state .text')).toBe(FAILED);
    // The page has loaded several times by now but is tracked once, since these reloads are not
    // presses on 刷新. Without a `routeName` in the address the source is 2, not 1.
    expect(page.track.mock.calls).toEqual([['GUG_004', { PageSource1: '2' }]]);
  });

  // The lesson's text names no year, so its start at 00:05 on January 1 also has to be placed in
  // the year after the one in which the page was opened.
  test('at midnight and when a lesson begins it loads, without a mask and until the answer has lessons', async () => {
    vi.setSystemTime('2024-12-31T23:58+08:00');
    const lesson = card(4, { subTitle: '第1讲 1月1日 00:05' });
    const page = await detail(course([a, lesson]));
    page.all('.segment-card')[1].click();
    page.replies.preview = late(500, { lmCourseInfo: {} });
    await page.pass(119_000);
    // The clock now stands at about 23:59:59. The steps below lead to 00:00:06 with the load of
    // midnight, 00:02:06 with a repeat because that answer had no lessons, 00:04:56 with nothing
    // new, and 00:05:09 with the load for the lesson. The last hour adds none.
    expect(page.asked('preview')).toHaveLength(1);
    // Besides the five seconds over which the requests are spread, the school's clock can be late by one: it learns the
    // time from a header without fractions of a second.
    for (const [ms, requests] of [
      [7000, 2],
      [120_000, 3],
      [170_000, 3],
      [13_000, 4],
      [3_600_000, 4],
    ]) {
      await page.pass(ms);
      expect([page.asked('preview').length, page.text('.selected b'), window._loading]).toEqual([
        requests,
        '课4',
        false,
      ]);
      // From the second request on the school has its lessons again, so the third is the last
      // repeat.
      if (requests === 2) page.replies.preview = course([a, lesson]);
    }
  });

  // Here the page had no lessons to begin with, so an answer without them is no reason to ask
  // again. The hour contains one midnight, which makes two requests with the first.
  test('a course without lessons is loaded once at midnight', async () => {
    vi.setSystemTime('2024-12-31T23:58+08:00');
    const page = await detail({ lmCourseInfo: {} });
    await page.pass(3_600_000);
    expect(page.asked('preview')).toHaveLength(2);
  });

  // The selection is still there after the page outside the study area. For course 2 the expanded
  // 课3 is selected, as on a first visit, so nothing is carried over from course 1.
  test('it outlives a visit outside the study area, and another course replaces it whole', async () => {
    const page = await detail(course([a, card(4)]));
    await page.click('课4');
    await page.go('/about-us');
    await page.go('/course-detail?courseId=1');
    expect(page.text('.selected b')).toBe('课4');
    page.replies.preview = course([a], [c]);
    await page.go('/course-detail?courseId=2');
    expect(page.text('.selected b, .process-content h2')).toBe('课3|课3');
  });

  // `window._loading` is one flag for the whole window. A page that leaves while it loads has to
  // clear it, or the mask would cover the next page, and has to set it again if it returns before
  // the answer.
  test('the mask of a slow load leaves with the page and is back with it', async () => {
    const page = await detail(late(5000, course([a])));
    await page.go('/about-us');
    await page.go('/course-detail?courseId=1');
    expect(window._loading).toBe(true);
    await page.go('/study-center/calendar');
    expect(window._loading).toBe(false);
  });

  test('a scroll event that comes after the page has gone causes no error', async () => {
    const page = await detail(course([card(1, { lmExpandList: [{ lmBtn: { text: '去' } }] })]));
    // The elements are kept from before the navigation, because the page can no longer be searched
    // for them afterwards.
    const lists = page.all('.segment-list, .actions');
    await page.go('/study-center/calendar');
    for (const list of lists) list.dispatchEvent(new Event('scroll'));
    // Without this check the test would also pass if the selector matched nothing and no event was
    // sent.
    expect(lists).toHaveLength(2);
  });

  // If the presses left more than one entry in the history, closing the dialog would lead back to
  // the dialog and not to the course.
  test('a double click on the way to a dialog is one step back', async () => {
    const lmExpandList = [{ lmBtn: { text: '去', url: '/course-detail/add-wx' } }];
    const page = await detail(course([card(1, { lmExpandList })]));
    await Promise.all([page.click('去'), page.click('去')]);
    await page.click('去');
    await page.click('关闭', '[role=dialog]');
    expect(router.currentRoute.value.name).toBe('CourseDetail');
  });

  test('signed out, the login prompt stands in its place', async () => {
    homeAppStore.dispatch('setIsLogin', false);
    // Stands for a mask that was still up when the pupil was signed out. The prompt has to remove
    // it, or it could not be pressed.
    window._loading = true;
    const page = await detail(course([a]));
    const showLogin = vi.fn();
    eventBus.$once('showLogin', showLogin);
    await page.click('去登录');
    // Nothing is requested until the pupil has signed in. After that the page loads by itself,
    // without another navigation.
    expect([showLogin.mock.calls.length, page.asked('preview'), window._loading]).toEqual([1, [], false]);
    homeAppStore.dispatch('setIsLogin', true);
    await page.pass();
    expect(page.text('.selected b')).toBe('课1');
  });

  // The numbers differ between the addresses, and partly from the page's own course 1, so the
  // expectations show which address was used.
  const ROOM = 'https://a.test/room?courseId=1&lessonId=2';
  const PLAYBACK = 'https://a.test/back?courseId=3&lessonId=4';
  const WEB = 'https://a.test/page?screenType=1';
  const DIALOG = '/course-detail/add-wx?courseId=9&from=https://a.test';
  const room = (type: number, courseId: string, lessonId: string, roomUrl: string) => ({
    entered: [[{ type, courseId, lessonId, roomUrl, isIntegrateRoom: true }]],
  });
  // The effects of a press that does nothing. A row names only what differs, so any additional
  // effect makes the comparison fail.
  const nothing = { entered: [], opened: [], toast: '', query: { courseId: '1' } };
  const effects = (toast: string) => ({
    entered: vi.mocked(enterClassroom).mock.calls,
    opened: vi.mocked($openPage).mock.calls,
    toast,
    query: router.currentRoute.value.query,
  });

  // The play-back is preferred to the address of the button, and a room with an address is entered
  // without its toast. A dialog keeps the page's course 1 although its address says 9, but takes
  // over the other parameters.
  test.each<[string, Action, object]>([
    ['a live room', { type: 1, lmBtn: { url: ROOM, toast: '不', status: 1 } }, room(0, '1', '2', ROOM)],
    [
      'a play-back',
      { type: 1, lmPlaybackList: [{ url: PLAYBACK }], lmBtn: { url: ROOM } },
      room(1, '3', '4', PLAYBACK),
    ],
    ['a web page', { lmBtn: { url: WEB } }, { opened: [[{ loadUrl: WEB, screenType: 1 }]] }],
    ['a dialog', { lmBtn: { url: DIALOG } }, { query: { courseId: '1', from: 'https://a.test' } }],
    ['no address', { type: 1, lmBtn: { toast: '还早' } }, { toast: '还早' }],
  ])('an action with %s', async (_, action, expected) => {
    // Each action gets the same button text, so that one click fits all rows.
    const page = await detail(
      course([card(1, { lmExpandList: [{ ...action, lmBtn: { ...action.lmBtn, text: '去' } }] })]),
    );
    await page.click('去');
    expect(effects(page.toast())).toEqual({ ...nothing, ...expected });
  });

  // Meanwhile a section has been added, and the lesson's first action is gone.
  const later = (action: Action) => course([a], [card(7, { lmExpandList: [action] })]);

  // The lesson moves from the first section to the second, and its action from the second place to
  // the first. The press must find it again without relying on either place.
  test.each<[string, Reply, object]>([
    ['is on by now', later({ type: 1, lmBtn: { url: ROOM } }), room(0, '1', '2', ROOM)],
    ['still waits', later({ type: 1, lmBtn: { toast: '再等等' } }), { toast: '再等等' }],
    ['is unknown', new Error('time-out'), { toast: '加载失败，请重试' }],
  ])('a press on a class that waited and %s', async (_, answer, expected) => {
    const waiting = { type: 1, lmBtn: { text: '去', toast: '还早' } };
    const page = await detail(course([card(7, { lmExpandList: [{}, waiting] })]));
    // Replaced after the first load, so only the request made by the press gets this answer. If it
    // fails, the toast is about the failure and not the old 还早.
    page.replies.preview = answer;
    await page.click('去');
    expect(effects(page.toast())).toEqual({ ...nothing, ...expected });
  });

  // Differs from an action of a lesson: the dialog keeps course 9 from its own address, the toast
  // shows besides the navigation, and `screenType` is not passed on.
  test.each<[string, HeaderAction, object]>([
    ['a web page', { url: WEB }, { opened: [[{ loadUrl: WEB }]] }],
    [
      'a dialog and a toast',
      { url: DIALOG, toast: '好' },
      { toast: '好', query: { courseId: '9', from: 'https://a.test' } },
    ],
  ])('a header action with %s', async (_, action, expected) => {
    // `nodeName` becomes the name of the tracked event and the other fields become its data.
    const lmLogInfo = { nodeName: 'HEAD', place: 1 };
    const page = await detail({ lmFuncBtnInfo: [{ text: '隐' }, { ...action, text: '去', show: true, lmLogInfo }] });
    // The other action lacks `show`, so it gets no button.
    expect(page.text('.detail-header button')).toBe('去');
    await page.click('去');
    expect(effects(page.toast())).toEqual({ ...nothing, ...expected });
    expect([page.track.mock.lastCall, window._loading]).toEqual([['HEAD', { place: 1 }], false]);
  });

  test('a pupil who no longer waits for a dialog can go back to the course', async () => {
    // The component of this route never arrives, so the navigation stays pending. `addRoute`
    // returns the function that removes the route, which runs when the test ends.
    onTestFinished(router.addRoute('Layout', { path: '/lost', component: () => new Promise(() => undefined) }));
    const page = await detail({ ...course([a]), lmFuncBtnInfo: [{ url: '/lost', text: '去', show: true }] });
    await page.click('去');
    await page.pass(1000);
    expect(window._loading).toBe(true);
    // The press has to end the wait as well as the mask. The course is still there because the
    // navigation never left it.
    await page.click('返回');
    expect([window._loading, page.text('.selected b')]).toEqual([false, '课1']);
  });

  // The address of 上 has no `courseId`, so choosing it enters no room. The menu is then opened
  // again for 下, which leaves one entry in all. The time list is opened last, so its record is the
  // latest.
  test('several play-backs are a menu, and the time list is tracked when it shows', async () => {
    const lmPlaybackList = [
      { title: '上', url: 'https://a.test/?lessonId=4' },
      { title: '下', url: PLAYBACK },
    ];
    const action = {
      type: 1,
      title: '直播课',
      subTitle: '今晚',
      lmTimeList: [{ desc: '七点' }],
      lmBtn: { text: '看' },
    };
    const page = await detail(course([card(1, { lmExpandList: [{ ...action, lmPlaybackList }] })]));
    for (const name of ['看', '上', '看', '下', '上课时间']) {
      // If handlers were added in the same millisecond as a click, Vue calls only the first of them.
      await page.pass(1);
      await page.click(name);
    }
    expect(effects(page.toast())).toEqual({ ...nothing, ...room(1, '3', '4', PLAYBACK) });
    expect([page.text('.pop-panel'), page.track.mock.lastCall]).toEqual(['七点', ['GUG_011']]);
  });
});

// Seconds are rounded down, so 75.9 becomes 75 and 600.2 becomes 600. The measured duration
// replaces the one in the record, and an unknown length counts as 0. A record that is `null` or
// cut off sends nothing.
test.each([
  ['{"nodeName":"SEEN","duration":1,"id":2}', 600.2, [['SEEN', { id: 2, duration: 75, 'duration-total': 600 }]]],
  ['{"nodeName":"SEEN"}', NaN, [['SEEN', { duration: 75, 'duration-total': 0 }]]],
  ['null', 600, []],
  ['{"node', 600, []],
])('the guide video with the record %s', (record, length, sent) => {
  const track = vi.spyOn($vd, 'track').mockReturnValue();
  trackWatched(record, 75.9, length);
  expect(track.mock.calls).toEqual(sent);
});

describe('the calendar', () => {
  const FAILED = '哎呀，加载失败了，刷新试一下吧';
  // Midday at the school is far from both midnights, so the minutes that pass in a test do not
  // change the day.
  const noon = (day: string) => new Date(`${day}T12:00+08:00`);
  const seconds = (day: string) => noon(day).getTime() / 1000;

  /** Every day has one lesson, which is named after the day. The service's current day differs from the computer's. */
  const lessons =
    (lmLessonInfo = {}) =>
    ({ timePeriod }: Record<string, unknown>) => {
      // The period names the same day twice, as in `2024-01-04,2024-01-04`, and the first ten
      // characters are that day.
      const day = String(timePeriod).slice(0, 10);
      const lesson = { lmCourseInfo: { courseId: 1 }, lmCardInfo: { subTitle: day, buttonTitle: '去' }, lmLessonInfo };
      return {
        todayDate: seconds('2024-01-16'),
        lmDateLessonList: [{ exactDate: seconds(day), lmLessonList: [lesson] }],
      };
    };

  // The computer says January 15 and the service says the 16th. `list` reads the lessons or the
  // text in their place, so one comparison tells which of them is shown.
  async function calendar(replies: Record<string, Reply> = {}) {
    vi.setSystemTime(noon('2024-01-15'));
    const lmalltimetable = { classDateList: ['2024-01-15', '2024-02-01'] };
    const page = await open('/study-center/calendar', { lmalltimetable, lmclasstimetable: lessons(), ...replies });
    return { ...page, list: () => page.text('.lesson-card h4, .empty-state .text') };
  }

  // September 2024 begins on a Sunday and needs no blank cells, June begins on a Saturday and
  // needs six. From January 31 a step first goes to the 1st, so it cannot skip the shorter
  // February.
  test('months begin on their weekday and step over the end of a year', () => {
    const blanks = (day: string) => cellsOf(day).filter(({ id }) => id === 0).length;
    expect([blanks('2024-09-09'), blanks('2024-06-30'), cellsOf('2024-02-10').at(-1)?.text]).toEqual([0, 6, 29]);
    expect([stepMonth('2024-01-31', -1), stepMonth('2024-01-31', 1)]).toEqual(['2023-12-01', '2024-02-01']);
  });

  // It is 12:00 and the lesson begins at 12:05, so 310 seconds include its load. That one fails
  // silently and leaves the list. The repeat succeeds with lessons that have no times, so nothing
  // further is due in the next ten minutes.
  test('it loads the day again when one of its lessons begins, and until the school answers', async () => {
    const page = await calendar({ lmclasstimetable: lessons({ timeTitle: '12:05-13:00' }) });
    page.replies.lmclasstimetable = new Error('time-out');
    await page.pass(310_000);
    expect([page.asked('lmclasstimetable').length, page.list()]).toEqual([2, '2024-01-15']);
    page.replies.lmclasstimetable = lessons();
    await page.pass(600_000);
    expect(page.asked('lmclasstimetable')).toHaveLength(3);
  });

  test('in the morning it knows the new day, though a laptop wakes before its network does', async () => {
    const page = await calendar();
    await page.setOnline(false);
    page.replies.lmclasstimetable = new Error('no network');
    vi.setSystemTime(noon('2024-01-17'));
    await page.pass(30_000);
    // An empty list is a valid answer, unlike a missing one, so the page goes on to read the new
    // day from it.
    page.replies.lmclasstimetable = { todayDate: seconds('2024-01-17'), lmDateLessonList: [] };
    await page.setOnline(true);
    await page.pass(30_000);
    expect(page.all('.day.today').map(({ ariaLabel }) => ariaLabel)).toEqual(['2024-01-17']);
  });

  // The second click comes 200 ms after the first and replaces it before anything is requested.
  // 300 ms are enough for the request itself. `slice(1)` leaves out the load of the first day.
  test('quick clicks make one request, days with lessons get a flag, and months begin at their first day', async () => {
    const page = await calendar();
    expect([page.list(), page.text('[aria-label="2024-01-16"]')]).toEqual(['2024-01-15', '今']);
    await page.click('2024-01-03');
    await page.pass(200);
    await page.click('2024-01-04');
    await page.pass(300);
    expect(page.asked('lmclasstimetable').slice(1)).toMatchObject([{ timePeriod: '2024-01-04,2024-01-04' }]);
    // The service did not name the 4th as a day with lessons. It gets its flag because its own
    // answer contained one.
    expect([page.list(), page.text('.day:has(.flag)')]).toEqual(['2024-01-04', '4|15']);
    await page.click('上个月');
    await page.pass(300);
    // December 1 is not among the flagged days, so its lessons are not requested. The mock would
    // have returned one for it.
    expect([page.text('.date-table h2'), page.list()]).toEqual(['2023年12月', '没有课程安排哦～']);
    await page.click('2023-12-05');
    await page.click('今天');
    await page.pass(300);
    expect(page.list()).toBe('2024-01-15');
  });

  // The month takes 1000 ms and the lessons of February 2 take 2000, so both arrive after the 3rd
  // has been chosen, within the 3000 ms at the end. Neither belongs to the selected day any more,
  // so neither may change the list.
  test('late answers never put another day’s lessons under the selected one', async () => {
    const page = await calendar();
    page.replies.lmalltimetable = late(1000, { classDateList: ['2024-02-01'] });
    page.replies.lmclasstimetable = late(2000, lessons()({ timePeriod: '2024-02-02' }));
    for (const name of ['下个月', '2024-02-02', '2024-02-03']) {
      await page.click(name);
      // In time although it follows the click, because the page waits a moment before it requests
      // a day.
      if (name === '2024-02-03') page.replies.lmclasstimetable = lessons();
      await page.pass(300);
    }
    await page.pass(3000);
    expect(page.list()).toBe('2024-02-03');
  });

  test.each(faults)('with %s it fails and retries only the day; a silent load changes nothing', async (_, fault) => {
    const page = await calendar({ lmalltimetable: fault, lmclasstimetable: fault });
    expect(page.list()).toBe(FAILED);
    await page.click('刷新', '.empty-state');
    expect(page.list()).toBe(FAILED);
    page.replies.lmclasstimetable = lessons();
    await page.click('刷新', '.empty-state');
    // Both presses on 刷新 requested the day alone, so the month is still at its first request.
    // `closeIframe` then requests the month again, and its failure leaves the list as it is.
    expect(page.asked('lmalltimetable')).toHaveLength(1);
    eventBus.$emit('closeIframe');
    await page.pass();
    expect([page.asked('lmalltimetable').length, page.list()]).toEqual([2, '2024-01-15']);
    expect(page.text()).not.toMatch(ODD_WORDS);
  });

  // States 0 and 3 enter nothing, 4 enters with type 1 and 6 with type 0. Each row presses three
  // times, a second apart, and still expects at most one entry.
  test.each([
    [0, []],
    [3, []],
    [4, [1]],
    [6, [0]],
  ])(
    'the button of a lesson in state %i enters with the types %j, and its card leads on',
    async (lessonStatus, types) => {
      const lesson = { lessonId: 2, jumpUrl: 'https://a.test/', isMixRoom: true, lessonStatus };
      const page = await calendar({ lmclasstimetable: lessons(lesson), preview: {} });
      for (let clicks = 0; clicks < 3; clicks++) {
        await page.click('去');
        await page.pass(1000);
      }
      expect(vi.mocked(enterClassroom).mock.calls.map(([{ type }]) => type)).toEqual(types);
      // The card itself leads to the course at this lesson. The name of the calendar's route goes
      // along, by which the course detail tracks where the pupil came from.
      page.all('.lesson-card')[0].click();
      await page.pass();
      expect(router.currentRoute.value.fullPath).toBe('/course-detail?courseId=1&lessonId=2&routeName=CourseCalendar');
    },
  );
});
