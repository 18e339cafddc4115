// The page of the kept lessons with five hundred of them, beside the same page with five.
import { Bench, median, until } from './support.mjs';

const MANY = 500;
const FEW = 5;
const ROUNDS = 5;
const PER_COURSE = 10;

/** Milliseconds. Within this time, the page has begun to read the list ahead. */
const READS_AHEAD = 3000;

/** Runs in the page. Waits until the page has read the list, and is idle. */
const restOf = (uid) => `new Promise((done) => setTimeout(() => requestIdleCallback(() =>
  new KCefClient.FileManager().getLectureTotalCache({ uid: '${uid}', type: 'last' }, () => requestIdleCallback(done))),
  ${READS_AHEAD}))`;

/** Runs in the page. Returns how long the tab takes to show its list. */
async function open(tab) {
  const { $router } = document.getElementById('app').__vue_app__.config.globalProperties;
  const frame = () => new Promise(window.requestAnimationFrame);
  const shown = async () => {
    while (!document.querySelector('.cache-list .row')) await frame();
    // The frame with the rows in it is on the screen when the next one begins.
    await frame();
    await frame();
  };
  let start = performance.now();
  await $router.push('/cache');
  if (tab === 2) {
    while (!document.getElementById('2')) await frame();
    start = performance.now();
    document.getElementById('2').click();
  }
  await shown();
  return performance.now() - start;
}

export const run = () =>
  Bench.run(async (bench) => {
    const school = await bench.school({ homeApplication: true });
    const { signInAtStart, downloadTask, recordings, pupil } = await bench.parts(
      `export { signInAtStart } from './test/support/signIn';
       export { downloadTask, recordings } from './school/recordings';
       export { pupil } from './school/world';`,
    );
    signInAtStart(school);
    const { ask, run } = await bench.client(await school.runtimeFile(bench.folder));
    const { pageId } = await until(async () =>
      (await ask({ do: 'windows' }))?.find(({ url }) => url.includes('#/program')),
    );
    await until(() => run(pageId, 'localStorage.win_student_userInfo'));

    /** A lesson with everything that the player of the mixed room needs. */
    const lesson = (number, isFinished) => {
      const { extInfo, ...task } = downloadTask(recordings.mixedRoom, pupil.uid, String(number));
      const courseId = Math.floor(number / PER_COURSE) + 1;
      const own = { courseId, lessonId: number, lessonTitle: `第${number}课 分数` };
      const extent = { total: 400, current: isFinished ? 400 : 100, status: isFinished ? 6 : 3 };
      return { ...task, ...extent, path: '/lessons/a.m3u8', extInfo: { ...extInfo, ...own } };
    };
    async function timeOf(count, tab) {
      const lessons = Array.from({ length: count }, (_, index) => lesson(index + 1, tab === 2));
      const byId = Object.fromEntries(lessons.map((one) => [one.id, one]));
      await ask({ do: 'store', set: { [`OFFLINE_CACHE_DATA.${pupil.uid}`]: byId } });
      const times = [];
      for (let round = 0; round < ROUNDS; round++) {
        await run(pageId, `isLeft = true; history.replaceState(null, '', '#/program'); location.reload()`);
        await until(() => run(pageId, '!window.isLeft && Boolean(document.querySelector(".left-nav"))'));
        await run(pageId, restOf(pupil.uid));
        times.push(await run(pageId, `(${open})(${tab})`));
      }
      return Math.round(median(times));
    }

    const rows = [];
    for (const [tab, name] of [
      [1, 'on their way'],
      [2, 'on this machine'],
    ]) {
      const beside = await timeOf(FEW, tab);
      const ours = await timeOf(MANY, tab);
      rows.push({ name: `the page opens with ${MANY} lessons ${name}, beside ${FEW}`, ours, beside, unit: 'ms' });
    }
    return rows;
  });
