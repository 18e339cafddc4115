// @vitest-environment jsdom
import dayjs from 'dayjs';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { faults, late, mountPage, type Reply } from '@test/support/homePages';
import { conf } from '../../shell/conf';
import { eventBus } from '../../shell/eventBus';
import { homeAppStore } from '../../shell/store';
import StudyCenter from './StudyCenter.vue';

const FAILED = '哎呀，加载失败了，刷新试一下吧';
const ROOM = 'https://course.korvani.test/room';

const today = dayjs('2024-05-15T00:00+08:00');
const dayWith = (days: number, ...lessons: object[]) => ({
  exactDate: today.add(days, 'day').unix(),
  lmLessonList: lessons.map((lesson) => ({
    lmCourseInfo: { courseId: 1 },
    lmCardInfo: { subTitle: '分月饼', buttonTitle: '去上课' },
    lmLessonInfo: { lessonId: 2, jumpUrl: ROOM, isMixRoom: true, lessonStatus: 2, ...lesson },
  })),
});
const timetable = (...lmDateLessonList: unknown[]) => ({ todayDate: today.unix(), lmDateLessonList });

const options = (...values: unknown[]) => values.map((value) => ({ values: value, showName: `选${String(value)}` }));
const tabs = (...flags: number[]) => ({
  tabType: 'tab',
  tabList: flags.map((isDefault, n) => ({ values: n + 1, showName: `页${n + 1}`, isDefault })),
});
const selector = (optionList?: object[]) => [{ selectName: 'kind', showName: '类别', optionList }];
const config = { lmJumpInfo: {}, lmSelectList: selector(options(-1, 5)), lmTabInfo: tabs(1, 0) };

const course = (title: string, courseStatus = 1, card = {}) => ({
  lmclCourseInfo: { courseId: 9, courseStatus },
  lmclCardInfo: { title, ...card },
});
const last = (...lmclCourseList: unknown[]) => ({ lmclCourseList, hasMore: false, offsetFlag: '' });

async function open(changes: Record<string, Reply> = {}) {
  const replies: Record<string, Reply> = {
    ...{ lmclasstimetable: timetable(dayWith(0, {})), outline: config, lmcourselist: last(course('分数')) },
    ...changes,
  };
  return { replies, ...(await mountPage(StudyCenter, replies)) };
}

describe.each(faults)('with %s', (_, fault) => {
  test.each([
    ['lmclasstimetable', '.time-table', '分月饼'],
    ['outline', '.my-course', '分数'],
    ['lmcourselist', '.my-course', '分数'],
  ])('of %s only its column fails, and loads at its retry', async (service, column, content) => {
    const good = { lmclasstimetable: timetable(dayWith(0, {})), outline: config, lmcourselist: last(course('分数')) };
    const page = await open({ [service]: fault });
    expect([page.text('.empty-state .text'), window._loading]).toEqual([FAILED, false]);
    page.replies[service] = late(500, good[service as keyof typeof good]);
    await page.click('刷新', column);
    expect(page.all(`${column} .loading-mask:not(.gone)`)).toHaveLength(1);
    await page.pass(500);
    expect(page.text(column)).toContain(content);
    expect(page.all('.empty-state, .loading-mask:not(.gone)')).toEqual([]);
  });

  test('in both columns the page fails, and in a background load nothing changes', async () => {
    const page = await open({ lmclasstimetable: fault, lmcourselist: fault });
    expect(page.text('.page-state button')).toBe('看缓存课程|刷新');
    page.replies.lmclasstimetable = timetable(dayWith(0, {}));
    await page.click('刷新', '.page-state');
    page.replies.lmclasstimetable = fault;
    eventBus.$emit('closeIframe');
    await page.pass();
    expect([page.asked('lmclasstimetable').length, page.text('.lesson-card h4')]).toEqual([3, '分月饼']);
  });
});

test('the greeting shows a name that arrives after the page, with dots only if it was cut, and calls nobody 同学 twice', async () => {
  const page = await open();
  for (const [uname, shown] of [
    ['一二三四五六七', '一二三四五六...同学'],
    ['一二三四五六', '一二三四五六同学'],
    ['一二三四五👩‍🏫七', '一二三四五👩‍🏫...同学'],
    ['小明同学', '小明同学'],
    ['同学2222', '同学2222'],
    ['欢乐的小小同学', '欢乐的小小同...同学'],
    [undefined, '同学'],
  ]) {
    homeAppStore.dispatch('setUserInfo', { uname });
    await page.pass();
    expect(page.text('h1')).toBe(`Hi，${shown}，开始今天的学习吧`);
  }
});

test('without network the page asks nothing, and loads when it is back', async () => {
  const page = await open();
  await page.setOnline(false);
  expect([page.text('.page-state .text'), page.asked('outline').length]).toEqual([FAILED, 1]);
  await page.setOnline(true);
  expect([page.text('.page-state'), page.text('.course-card .title')]).toEqual(['', '分数']);
});

test('after a failed load, the strip of days shows today again', async () => {
  const place = vi.spyOn(HTMLElement.prototype, 'offsetLeft', 'get').mockImplementation(function (this: HTMLElement) {
    return this.closest('[style*="display: none"]') ? 0 : 50 * [...this.parentElement!.children].indexOf(this);
  });
  onTestFinished(() => place.mockRestore());
  const page = await open();
  await page.setOnline(false);
  window.dispatchEvent(new Event('resize'));
  await page.pass(200);
  await page.setOnline(true);
  expect(page.all('.strip')[0].scrollLeft).toBe(350);
});

test('records without fields leave no odd words, and markup stays text', async () => {
  const page = await open({
    lmclasstimetable: timetable(
      null,
      {},
      { exactDate: today.unix(), lmLessonList: [{}, { lmCardInfo: { lmLabelList: [{}] } }] },
    ),
    outline: { lmJumpInfo: { lmLocalVideo: { isHide: 1 } }, lmSelectList: [{}], lmTabInfo: {} },
    lmcourselist: {
      lmclCourseList: [{}, null, course('<b>粗</b>', 1, { lmclTeacherInfo: { lmclMainTeacherList: [{}] } })],
    },
  });
  expect(document.body.innerHTML).not.toMatch(/undefined|NaN|null|Invalid|<b>粗<\/b><|离线课程/);
  expect(page.text('.course-card .title')).toBe('|<b>粗</b>');
  page.all('.course-card')[0].click();
  await page.pass();
  expect(page.text()).toContain('没有课程安排哦～');
  expect(page.push).not.toHaveBeenCalled();
});

describe('the timetable', () => {
  test.each([
    ['no day', [], '', '最近没有课程安排哦～'],
    ['an empty today', [dayWith(0)], '5月15日 今天', '今天没有课程安排哦～ 最近没有其他课程安排哦～'],
    ['a far day', [dayWith(8, {})], '5月15日 今天', '所有课程安排请前往【全部课表】查看'],
    ['near days', [dayWith(7, {}), dayWith(-1, {})], '5月14日 周二|5月15日 今天|5月22日 下周三', '分月饼'],
  ])('with %s', async (_, days, groups, texts) => {
    const page = await open({ lmclasstimetable: timetable(...days) });
    expect(page.text('.day-group h3')).toBe(groups);
    for (const text of texts.split(' ')) expect(page.text('.time-table')).toContain(text);
  });

  test('a day with lessons is selected until the next full load; one without says so', async () => {
    const page = await open({ lmclasstimetable: timetable(dayWith(1, {})) });
    const selected = () => page.all('.day[aria-pressed=true]').map(({ id }) => id);
    await page.click('5月16日');
    await page.click('5月17日');
    expect(document.body.lastElementChild?.textContent).toContain('没有课程安排哦～');
    eventBus.$emit('closeIframe');
    await page.pass();
    expect(selected()).toEqual(['2024-05-16']);
    await page.setOnline(false);
    await page.setOnline(true);
    expect(selected()).toEqual(['2024-05-15']);
  });

  test.each([
    [{}, 1, ''],
    [{ lessonStatus: 6 }, 1, ''],
    [{ lessonStatus: 3 }, 0, ''],
    [{ jumpUrl: '' }, 0, ''],
    [{ btnToast: '先做预习' }, 0, '先做预习'],
    [{ isMixRoom: false }, 0, '不支持此类直播间，请联系辅导老师吧～'],
  ])('three presses of a lesson with %j, a second apart, enter %d times', async (lesson, entries, toast) => {
    const page = await open({ lmclasstimetable: timetable(dayWith(0, lesson)) });
    const invoke = vi.spyOn(conf.KCefClient, 'invokeMethod');
    for (const wait of [1000, 1000, 0]) await page.click('去上课').then(() => page.pass(wait));
    expect(invoke.mock.calls.filter(([name]) => name === 'GoClassRoom')).toHaveLength(entries);
    if (toast) expect(page.text()).toContain(toast);
    expect(page.push).not.toHaveBeenCalled();
  });
});

describe('a lesson that waits', () => {
  const waiting = { lessonStatus: 1, btnToast: '还没到上课时间哦～', timeTitle: '19:00-20:00' };

  test.each<[string, Reply, number, string]>([
    ['a class that is on by now is entered', timetable(dayWith(0, { lessonId: 1, btnToast: '不' }, {})), 1, ''],
    ['one that still waits says so', timetable(dayWith(0, { ...waiting, btnToast: '再等等' })), 0, '再等等'],
    ['one that has left the timetable still waits', timetable(), 0, waiting.btnToast],
    ['without an answer nobody knows', new Error('time-out'), 0, '加载失败，请重试'],
  ])('is asked for at a press: %s', async (_, answer, entries, toast) => {
    const page = await open({ lmclasstimetable: timetable(dayWith(0, waiting)) });
    const invoke = vi.spyOn(conf.KCefClient, 'invokeMethod');
    page.replies.lmclasstimetable = answer;
    await page.click('去上课');
    expect(page.asked('lmclasstimetable').at(-1)).toMatchObject({ timePeriod: '2024-05-15,2024-05-15' });
    expect(invoke.mock.calls.filter(([name]) => name === 'GoClassRoom')).toHaveLength(entries);
    expect(page.text('.toast')).toBe(toast);
  });

  test.each([
    ['begins', ''],
    ['has begun while the computer slept', '2024-05-15T21:00+08:00'],
  ])('loads the page when it %s, and again until the school answers', async (_, wakeTime) => {
    vi.setSystemTime('2024-05-15T18:59+08:00');
    const answer = timetable(dayWith(0, waiting));
    const page = await open({ lmclasstimetable: answer });
    page.replies.lmclasstimetable = new Error('time-out');
    if (wakeTime) vi.setSystemTime(wakeTime);
    const after = async (ms: number) => {
      await page.pass(ms);
      return page.asked('lmclasstimetable').length;
    };
    // The requests are spread over five seconds, and the school's clock can be late by one.
    expect(await after(66_000)).toBe(2);
    const failures = await after(120_000);
    expect([failures > 2, page.text('.lesson-card h4')]).toEqual([true, '分月饼']);
    // The teacher is late, so the lesson still waits. The school has answered nevertheless.
    page.replies.lmclasstimetable = answer;
    expect([await after(120_000), await after(600_000)]).toEqual([failures + 1, failures + 1]);
  });

  test('in the morning, the page knows the new day soon after the pupil’s return, even if the return fails', async () => {
    vi.setSystemTime('2024-05-15T20:00+08:00');
    const page = await open();
    const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
    page.replies.lmclasstimetable = new Error('time-out');
    vi.setSystemTime('2024-05-16T07:00+08:00');
    await page.pass(100_000);
    visibility.mockReturnValue('visible');
    document.dispatchEvent(new Event('visibilitychange'));
    await page.pass();
    expect([page.asked('lmclasstimetable').length, page.text('.day-group h3')]).toEqual([2, '5月15日 今天']);
    page.replies.lmclasstimetable = { todayDate: today.add(1, 'day').unix(), lmDateLessonList: [dayWith(1, {})] };
    await page.pass(20_000);
    expect(page.text('.day-group h3')).toBe('5月16日 今天');
  });

  test('does not load a page that is hidden before the pupil comes back', async () => {
    vi.setSystemTime('2024-05-15T18:59+08:00');
    const page = await open({ lmclasstimetable: timetable(dayWith(0, waiting)) });
    const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
    await page.pass(100_000);
    expect(page.asked('lmclasstimetable')).toHaveLength(1);
    visibility.mockReturnValue('visible');
    document.dispatchEvent(new Event('visibilitychange'));
    await page.pass(100_000);
    expect(page.asked('lmclasstimetable')).toHaveLength(2);
  });
});

test.each([
  ['timetable', '.lesson-card', 'lmcourselist', last(course('分数'))],
  ['course list', '.course-card', 'lmclasstimetable', timetable(dayWith(0, {}))],
])('the %s does not wait for the other column', async (_, card, slow, reply) => {
  const page = await open({ [slow]: late(9000, reply) });
  expect([page.all(card).length, page.all('.loading-mask:not(.gone)').length, window._loading]).toEqual([1, 1, false]);
  await page.pass(9000);
  expect(page.all('.lesson-card, .course-card')).toHaveLength(2);
});

describe('the course list', () => {
  test.each([
    ['one request for the defaults', {}, [[-1, 1]]],
    ['none without filters', { lmSelectList: null, lmTabInfo: null }, []],
    ['"-1" for a selector without options', { lmSelectList: selector() }, [['-1', 1]]],
    [
      'a second without the field for a first option that has no value, and none for an empty option',
      { lmSelectList: selector([[], { showName: '全部' }, ...options(5)]) },
      [
        ['-1', 1],
        [undefined, 1],
      ],
    ],
    [
      'a second for a first option of 0',
      { lmSelectList: selector(options(0, 5)) },
      [
        ['-1', 1],
        [0, 1],
      ],
    ],
    ['no tab without a default', { lmTabInfo: tabs(0, 0) }, [[-1, undefined]]],
    [
      'a second for the last of two defaults',
      { lmTabInfo: tabs(1, 1) },
      [
        [-1, 1],
        [-1, 2],
      ],
    ],
  ])('makes %s', async (_, change, requests) => {
    const page = await open({ outline: { ...config, ...change }, lmcourselist: late(10, last(course('分数'))) });
    await page.pass(20);
    expect(page.asked('lmcourselist').map(({ kind, tab }) => [kind, tab])).toEqual(requests);
    expect(page.text('.course-card .title, .my-course .empty-state')).toBe(
      requests.length ? '分数' : '你还没有购买课程',
    );
  });

  test('another tab resets the selectors', async () => {
    const page = await open();
    await page.click('类别');
    await page.click('选5');
    expect(page.text('.selectors')).toBe('选5');
    await page.click('页2');
    await page.click('页2');
    expect(page.text('.selectors')).toBe('类别');
    expect(page.asked('lmcourselist').map(({ kind, tab }) => `${String(kind)} ${String(tab)}`)).toEqual([
      '-1 1',
      '5 1',
      '-1 2',
    ]);
  });

  test.each([
    ['answer', last(course('分数'))],
    ['failure', new Error('time-out')],
  ])('the late %s of an earlier load changes nothing', async (_, earlier) => {
    const page = await open({ lmcourselist: late(900, earlier) });
    page.replies.lmcourselist = last(course('分数'));
    await page.setOnline(false);
    await page.setOnline(true);
    await page.pass(900);
    expect(page.text('.course-card .title')).toBe('分数');
  });

  let cursor = 0;
  test.each([
    ['sends empty pages', () => ({ lmclCourseList: [], hasMore: true, offsetFlag: ++cursor }), 3, '你还没有购买课程'],
    ['does not move its cursor', { ...last(course('甲')), hasMore: true, offsetFlag: 'a' }, 2, '没有更多课程啦～'],
    [
      'fails at a follow-up',
      ({ lastOffsetFlag }) =>
        lastOffsetFlag ? new Error() : { ...last(course('甲')), hasMore: true, offsetFlag: 'a' },
      2,
      FAILED,
    ],
  ] as [string, Reply, number, string][])('ends with a server that %s', async (_, lmcourselist, requests, text) => {
    const page = await open({ lmcourselist });
    await page.pass(5000);
    expect(page.asked('lmcourselist')).toHaveLength(requests);
    expect(page.text('.my-course')).toContain(text);
  });

  const card = (courseId: number, text = '', courseStatus = 1) => ({
    lmclCourseInfo: { courseId, courseStatus },
    lmclCardInfo: { title: `${courseId}`, lmclStatusList: [{ type: 0, text }] },
  });
  async function comeBack(page: { pass: () => Promise<void> }): Promise<void> {
    eventBus.$emit('closeIframe');
    await page.pass();
  }

  test('keeps its order when a return of the pupil renews what the cards say, and has a new course on top', async () => {
    const page = await open({ lmcourselist: last(card(1, '下节课 5月15日'), card(2, '下节课 5月16日')) });
    for (const [answer, shown] of [
      [new Error('time-out'), '下节课 5月15日|下节课 5月16日'],
      [last(card(2, '下节课 5月23日'), card(3, '新')), '新|下节课 5月15日|下节课 5月23日'],
    ] as const) {
      page.replies.lmcourselist = answer;
      await comeBack(page);
      expect(page.text('.status')).toBe(shown);
    }
  });

  const upTo = (count: number) => Array.from({ length: count }, (_, n) => n + 1);
  const without = (ids: number[], left: number) => ids.filter((id) => id !== left);
  /** From now on, the end of the list is in view, so that it loads all pages. */
  const showEnd = () =>
    vi.spyOn(HTMLElement.prototype, 'getBoundingClientRect').mockImplementation(function (this: HTMLElement) {
      return new DOMRect(0, 0, 0, this.matches('.course-list') ? 100 : 0);
    });

  test.each([
    ['first, of several pages', 45, 0],
    ['on a page that is not on show yet', 45, 30],
    ['last, after a full page', 20, 20],
  ])('has a new course once if the server puts it %s', async (_, count, place) => {
    const ids = upTo(count);
    const page = await open({
      lmcourselist: ({ lastOffsetFlag, kind }) => {
        const next = Number(lastOffsetFlag) + 20;
        const entries = kind === 5 ? ids.slice(next - 20, next).map((id) => card(id)) : [];
        return { lmclCourseList: entries, hasMore: next < ids.length, offsetFlag: String(next) };
      },
    });
    await page.click('类别');
    await page.click('选5');
    expect(page.all('.course-card')).toHaveLength(20);
    ids.splice(place, 0, 99);
    await comeBack(page);
    showEnd();
    await comeBack(page);
    await page.pass(5000);
    const titles = page.text('.course-card .title').split('|').map(Number);
    expect(titles).toEqual(place === 30 ? ids : [99, ...upTo(count)]);
  });

  const line = '以下为已完结课程';
  const all = upTo(25);

  // The courses are numbered. Those after the first `going` ones have ended.
  test.each<[string, going: number, before: number[], after: number[], shown: unknown[]]>([
    ['one has left', 5, all, without(all, 3), [...upTo(5), line, ...all.slice(5)]],
    ['the last on show has left', 5, all, without(all, 20), [...upTo(5), line, ...all.slice(5)]],
    ['one has left that many follow', 25, all, without(all, 3), all],
    ['one is new', 5, all, [0, ...all], [0, ...upTo(5), line, ...all.slice(5)]],
    ['one is new that has ended', 5, upTo(7), upTo(8), [...upTo(5), line, 8, 6, 7]],
  ])('has new courses on top and ended ones below their line when %s', async (_, going, before, after, shown) => {
    let ids = before;
    const page = await open({
      lmcourselist: ({ lastOffsetFlag }) => {
        const next = Number(lastOffsetFlag) + 20;
        const entries = ids.slice(next - 20, next).map((id) => card(id, '', id > going ? 2 : 1));
        return { lmclCourseList: entries, hasMore: next < ids.length, offsetFlag: String(next) };
      },
    });
    ids = after;
    await comeBack(page);
    await comeBack(page);
    showEnd();
    await comeBack(page);
    await page.pass(5000);
    expect(page.text('.divider, .course-card .title')).toBe(shown.join('|'));
  });

  test.each<[string, Record<string, Reply>]>([
    ['was empty', { lmcourselist: last() }],
    ['had no filters, since the pupil had no course', { outline: { lmJumpInfo: {} } }],
    ['had failed', { lmcourselist: new Error('time-out') }],
    ['had failed with its filters', { outline: new Error('time-out') }],
    ['had failed with the timetable', { lmcourselist: new Error('time-out'), lmclasstimetable: new Error('time-out') }],
  ])('has a new course after the pupil’s return although it %s', async (_, before) => {
    const page = await open(before);
    const text = page.text();
    await comeBack(page);
    expect([page.all('.course-card'), page.text()]).toEqual([[], text]);
    const good = { outline: config, lmcourselist: last(card(1)), lmclasstimetable: timetable(dayWith(0, {})) };
    Object.assign(page.replies, good);
    await comeBack(page);
    expect([page.text('.course-card .title'), page.all('.empty-state')]).toEqual(['1', []]);
  });

  test('cards say their teachers and their standing, and the divider is drawn once', async () => {
    const lmclMainTeacherList = ['林', '苏', '何'].map((teacherName) => ({ teacherName }));
    const lmclStatusList = [0, 1].map((type) => ({ type, text: `第${type}类` }));
    const first = course('甲', 1, { lmclTeacherInfo: { lmclMainTeacherList }, lmclStatusList });
    const page = await open({ lmcourselist: last(first, course('乙', 2), course('丙'), course('丁', 2)) });
    expect(page.text('.divider, .title')).toBe('甲|以下为已完结课程|乙|丙|丁');
    expect(page.text('.facts > *, .highlighted')).toBe('林、苏等|第1类');
    page.all('.course-card')[0].click();
    expect(page.push).toHaveBeenLastCalledWith({
      name: 'CourseDetail',
      query: { courseId: 9, routeName: 'StudyCenter' },
    });
  });
});
