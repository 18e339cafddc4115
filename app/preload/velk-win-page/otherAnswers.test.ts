// @vitest-environment jsdom
// Some services write numbers as text, and lists as records, or send broken entries. The pages must not differ.
import { isPlainObject, mapValues, pick } from 'lodash-es';
import { beforeAll, describe, expect, test, vi } from 'vitest';
import { RouterView } from 'vue-router';
import type { SchoolRequest } from '@school/answers';
import { sidePackages } from '@school/recordedRoom';
import { mixedRoom, recordings } from '@school/recordings';
import { services as schoolServices } from '@school/services';
import { newLogin } from '@school/services/passport';
import type { Route } from '@school/services/route';
import { courses, pupil } from '@school/world';
import { mountPage, type Reply } from '@test/support/homePages';

const { id: courseId, name: courseName } = courses.fractions;
const { lessonId } = recordings.mixedRoom;
const kept = { id: '1', courseId, courseName, lessonId, title: '加法', path: '/kept/1.m3u8', current: 9, total: 9 };
const nothing = () => undefined;
// The list of kept lessons draws as many rows as the screen has room for.
vi.stubGlobal('screen', { height: 900 });
class FileManager {
  getLectureTotalCache = (_: object, answer: (list: object) => void) =>
    answer({ code: 200, data: { fileList: [kept] } });
}
vi.stubGlobal('KCefClient', {
  ...{ FileManager, LectureDownloadManager: class {}, invokeMethod: nothing, localData: { get: nothing } },
  ...{ addEventListener: nothing, removeEventListener: nothing, currentWindow: { on: nothing, once: nothing } },
});
vi.mock('./shell/enterClassroom', async (real) => ({ ...(await real<object>()), enterClassroom: vi.fn() }));

const { gatherLesson } = await import('./course/download/gatherLesson');
const { enterClassroom } = await import('./shell/enterClassroom');
const { services } = await import('./shell/api/services');
const { router } = await import('./shell/router');
const { homeAppStore } = await import('./shell/store');

const asSent = (answer: unknown): unknown => answer;

/** Lists get gaps and an empty entry. */
function written(answer: unknown): unknown {
  if (typeof answer === 'number') return String(answer);
  if (Array.isArray(answer))
    return Object.fromEntries([null, ...(answer as unknown[])].map((entry, n) => [2 * n, written(entry)]));
  return isPlainObject(answer) ? mapValues(answer as object, written) : answer;
}

const listsOfChoice = ['lessonVideoList', 'optionList', 'tabList'];

/** Lists from which the pupil can choose begin with entries that lack everything, in both ways to write that. */
function spoilt(answer: unknown, name?: string): unknown {
  if (Array.isArray(answer)) {
    const entries = answer.map((entry) => spoilt(entry));
    return name && listsOfChoice.includes(name) ? [{}, [], ...entries] : entries;
  }
  return isPlainObject(answer) ? mapValues(answer as object, spoilt) : answer;
}

const cookie = `RAVOZO=${newLogin(pupil.uid)}`;

/** The demo school's answers. */
function repliesOf(change: typeof asSent): Record<string, Reply> {
  const paths = Object.values(services).flatMap((group) => Object.values<string>(group));
  const replyOf =
    (route: Route): Reply =>
    async (fields) => {
      const query = mapValues(fields, String);
      const request = { query, headers: { cookie }, body: Buffer.from(`${new URLSearchParams(query)}`) };
      return change((await route.answer(request as unknown as SchoolRequest))?.body);
    };
  const routes = schoolServices.filter(({ path }) => paths.includes(String(path)));
  return Object.fromEntries(routes.map((route) => [String(route.path).split('/').at(-1)!, replyOf(route)]));
}

/** The pages, each with a button to press. The first page learns the pupil's name, which others show. */
const pages: [path: string, button: string][] = [
  ['/my', '个人资料'],
  ['/program', '换一批'],
  ['/study-center/index', '去上课'],
  ['/study-center/calendar', '去上课'],
  [`/course-detail?courseId=${courseId}`, '进入教室'],
  [`/course-detail?courseId=${courseId}&lessonId=${lessonId}`, '看回放'],
  [`/course-detail/download-course?courseId=${courseId}`, '上课时间'],
  [`/course-detail/course-materials?courseId=${courseId}`, '第1节 认识分数'],
  [`/sub-folder/${lessonId}/lesson/x`, '板书'],
  ['/cache?list=finished', '已下载'],
];

// Loads the pages' scripts before the tests replace the clock.
beforeAll(async () => {
  homeAppStore.dispatch('setIsLogin', true);
  homeAppStore.dispatch('setUid', pupil.uid);
  for (const [path] of pages) await router.replace(path);
}, 60_000);

/** What the pages have shown with the usual answers, and where their buttons have led. */
const usual = new Map<string, unknown>();

describe.each([asSent, written, spoilt])('with answers %o', (change) => {
  test.each(pages)('%s', async (path, button) => {
    vi.mocked(enterClassroom).mockClear();
    await router.replace('/about-us');
    await router.replace(path);
    const page = await mountPage(RouterView, repliesOf(change), router);
    await page.click(button);
    await page.pass(1000);
    const entered = vi.mocked(enterClassroom).mock.calls.map(([entry]) => mapValues(entry, String));
    const seen = [...document.body.innerHTML.split('><'), entered, router.currentRoute.value.fullPath];
    if (!usual.has(path)) usual.set(path, seen);
    expect(seen).toEqual(usual.get(path));
  });

  test('the look of a downloaded lesson', async () => {
    await mountPage(RouterView, repliesOf(change), router);
    const row = { lessonInfo: { lessonId }, videoInfo: {}, isExpire: false, cacheStatus: 0 };
    const lesson = await gatherLesson({ courseId: String(courseId), courseSize: 1 }, row);
    const look = { ...sidePackages, bizLine: mixedRoom.bizLine };
    expect(written(pick(lesson, Object.keys(look)))).toEqual(written(look));
  });
});
