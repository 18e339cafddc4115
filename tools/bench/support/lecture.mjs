// Takes the built client into connected classes. The room's page counts its signals.
import { until } from '../support.mjs';

/** The longest that a start may take. Usually it takes seconds, but the machine may be busy. */
const START_MS = 120_000;

export const signal = { sig_no: 5, data: { page: 3, text: '同学们好，请看下一页。' } };

/** After `expect(n)`, the promise `arrived` gives the times of the next n calls of `count`. */
export const COUNTER = `{
  let [times, wanted, done] = [[], 0];
  window.count = () => times.push(performance.timeOrigin + performance.now()) === wanted && done(times.splice(0));
  window.expect = (count) => void (window.arrived = new Promise((resolve) => ([wanted, done] = [count, resolve])));
}`;

/** Waits until the pupil has pulled once: before that, the service pushes nothing. */
export const isListening = (live) => until(() => live.heard.some(({ message }) => message.sig_no === 50002));

export async function startPupil(bench, school) {
  const { LECTURE_PATH, lecturePage, liveCourse } = await bench.parts(`export * from './test/roads/live/lecturePage';`);
  school.answer(LECTURE_PATH, { body: lecturePage });
  const client = await bench.client(await school.runtimeFile(bench.folder));
  const windows = async () => (await client.ask({ do: 'windows' })) ?? [];
  const home = await until(
    async () => (await windows()).find(({ url, title }) => title && url.includes('/home')),
    START_MS,
  );

  let lastLesson = 0;
  async function enter() {
    const lessonId = ++lastLesson;
    const live = school.live.room(lessonId);
    const option = JSON.stringify({ enter: school.url('course', `${LECTURE_PATH}?lessonId=${lessonId}&courseId=1`) });
    await client.run(home.pageId, `void KCefClient.invokeMethod('GoClassRoom', ${JSON.stringify(option)})`);
    const { pageId } = await until(async () => (await windows()).find(({ title }) => title === 'Lecture'));
    const run = (code) => client.run(pageId, code);
    await until(() => run('Boolean(window.prepare)'));
    const setup = { lessonId, liveRoomId: lessonId, lcsConfig: [live.config(1)], courseConfig: liveCourse };
    await run(`prepare(${JSON.stringify({ ...setup, packages: [], numbers: [] })})`);
    await run(`${COUNTER} ZI2Dodeve.signalManager.signRegister(${signal.sig_no}, count); 0`);
    await run('ZI2Dodeve.invokeMethod.lectureStart({})');
    await isListening(live);
    const leave = async () => {
      await run('void ZI2Dodeve.invokeMethod.exitClassRoom()');
      await until(async () => (await windows()).length === 1);
    };
    return { live, run, leave };
  }
  return { enter, pid: client.child.pid, heap: () => client.ask({ do: 'heap' }) };
}

/** Sends so many signals. Returns the milliseconds from the first at the service to the last in the page. */
export async function burst({ live, run }, count) {
  await run(`expect(${count})`);
  const start = now();
  for (let index = 0; index < count; index++) live.push(signal);
  return (await run('arrived.then((times) => times.at(-1))')) - start;
}

/** The same clock in every process of the machine. */
export const now = () => performance.timeOrigin + performance.now();
