// The study centre with five hundred courses, which come twenty at a time while the list is scrolled to its end.
import { Bench, until } from './support.mjs';

/**
 * Has to be a multiple of twenty, since each answer brings twenty courses and `isAtEnd` waits for
 * exactly this number of cards.
 */
const COURSES = 500;

/** Runs in the page. Scrolls to the list's end, a step per frame. Returns the lengths of long tasks and of frames. */
async function scrollThrough(step, count) {
  const list = document.querySelector('.course-list');
  const [tasks, frames] = [[], []];
  // Browsers report a task as long from 50 ms.
  const observer = new PerformanceObserver((seen) => tasks.push(...seen.getEntries().map(({ duration }) => duration)));
  observer.observe({ type: 'longtask' });
  const nextFrame = () => new Promise(window.requestAnimationFrame);
  // The bottom alone is not enough, since more cards may still be loading there. The 2 pixels
  // allow for a fractional `scrollTop`.
  const isAtEnd = () =>
    list.querySelectorAll('.course-card').length === count &&
    list.scrollTop + list.clientHeight > list.scrollHeight - 2;
  // At the bottom, the loop goes on measuring frames until the last cards have come. Upwards, it
  // ends when `scrollTop` is 0.
  for (let before = await nextFrame(); step > 0 ? !isAtEnd() : list.scrollTop > 0;) {
    list.scrollTop += step;
    const now = await nextFrame();
    frames.push(now - before);
    before = now;
  }
  observer.disconnect();
  return { tasks, frames };
}

export const run = () =>
  Bench.run(async (bench) => {
    const school = await bench.school({ homeApplication: true });
    const { signInAtStart, pupilAvatar } = await bench.parts(
      `export { signInAtStart } from './test/support/signIn'; export { pupilAvatar } from './school/services/pictures';`,
    );
    const course = (courseId) => ({
      lmclCourseInfo: { courseId, courseStatus: courseId > COURSES / 2 ? 2 : 1 },
      lmclCardInfo: {
        title: `三年级数学思维训练 第 ${courseId} 期`,
        subTitle: '9月1日-12月31日',
        lmclTeacherInfo: { lmclMainTeacherList: [{ teacherName: '林老师', teacherAvatar: pupilAvatar }] },
      },
    });
    // The offset is the number of courses already sent: 0 brings courses 1 to 20, and 480 brings
    // 481 to 500 with `hasMore` false.
    school.answer('/teachcourse/velk/lmcourselist', ({ query }) => {
      const from = Number(query.lastOffsetFlag);
      const lmclCourseList = Array.from({ length: 20 }, (_, n) => course(from + n + 1));
      return { body: { errNo: 0, data: { lmclCourseList, offsetFlag: from + 20, hasMore: from + 20 < COURSES } } };
    });
    signInAtStart(school);

    const { ask, run } = await bench.client(await school.runtimeFile(bench.folder));
    const { pageId } = await until(async () =>
      (await ask({ do: 'windows' }))?.find(({ url }) => url.includes('#/program')),
    );
    await run(pageId, 'location.hash = "/study-center"');
    // `scrollThrough` looks up the list at once and does not wait for it.
    await until(() => run(pageId, 'document.querySelector(".course-card") !== null'));

    const rows = [];
    // The way down has to come first, as it loads all the cards and leaves the list at its end,
    // where the way up starts.
    for (const [when, step] of [
      ['down, while they load', 120],
      ['up again', -120],
    ]) {
      // The function travels as source text, so it can use only its arguments and what the page
      // has.
      const { tasks, frames } = await run(pageId, `(${scrollThrough})(${step}, ${COURSES})`);
      // Of 200 frames, this takes index 190 of the sorted times, so only nine come after it.
      const slowFrame = frames.toSorted((one, other) => one - other)[Math.floor(frames.length * 0.95)];
      rows.push(
        { name: `long tasks, scrolling ${COURSES} courses ${when}`, ours: tasks.length, unit: 'tasks' },
        { name: '95 of 100 frames within', ours: Math.round(slowFrame), unit: 'ms' },
      );
    }
    return rows;
  });
