// Signals from the school's live service to the callback of a room page, beside a bare page with a WebSocket of its own:
// a burst, and single ones. What a signal costs late in a long class, and what fifty connected classes leave behind.
import { Bench, median, memoryOf, pause, until } from './support.mjs';

const BURST = 10_000;
const SINGLES = 1000;
const LONG_CLASS = 100_000;
const CLASSES = 50;
/** Before that the client and the browser still warm up. */
const WARM = 10;
/** A start is a matter of seconds, unless the machine has a lot to do. */
const START_MS = 120_000;
const NUMBER = 5;

/** The same clock in every process of the machine. */
const now = () => performance.timeOrigin + performance.now();

/** `arrived(n)` gives the times at which the next n signals have come. */
const COUNTER = `
  let [times, wanted, done] = [[], 0];
  window.count = () => times.push(performance.timeOrigin + performance.now()) === wanted && done(times.splice(0));
  window.expect = (count) => void (window.arrived = new Promise((resolve) => ([wanted, done] = [count, resolve])));`;

/** `send` says one signal; `run` runs code in the page that gets it. */
const timesOf = (send, run) => ({
  async burst() {
    await run(`expect(${BURST})`);
    const start = now();
    for (let index = 0; index < BURST; index++) send();
    return (await run('arrived.then((times) => times.at(-1))')) - start;
  },
  async percentile99() {
    await run(`expect(${SINGLES})`);
    const sent = [];
    while (sent.length < SINGLES) {
      sent.push(now());
      send();
      await pause(2);
    }
    const times = (await run('arrived')).map((time, index) => time - sent[index]);
    return times.sort((one, other) => one - other)[SINGLES * 0.99 - 1];
  },
});

/** The service pushes to a pupil who has pulled once. */
const isListening = (live) => until(() => live.heard.some(({ message }) => message.sig_no === 50002));

async function startClient(bench, school) {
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
    await run(`{ ${COUNTER} } ZI2Dodeve.signalManager.signRegister(${NUMBER}, count); 0`);
    await run('ZI2Dodeve.invokeMethod.lectureStart({})');
    await isListening(live);
    const leave = async () => {
      await run('void ZI2Dodeve.invokeMethod.exitClassRoom()');
      await until(async () => (await windows()).length === 1);
    };
    return { live, run, leave };
  }
  return { enter, pid: client.child.pid };
}

async function openBarePage(bench, school) {
  const live = school.live.room(1_000_000);
  const { connSign, idc } = live.config(1).longConnSign;
  school.answer('/bare', { body: '<!doctype html>A page.' });
  const { run } = await bench.browser(school, { url: school.url('course', '/bare') });
  await until(() => run('location.pathname === "/bare" && document.readyState === "complete"'));
  await run(`{ ${COUNTER} }
    window.socket = new WebSocket('wss://${idc.idcList[0].wssHost}/elive?secsign=${connSign}', 'push');
    socket.onopen = () => socket.send(JSON.stringify({ sig_no: 50002, data: { cur_ver_id: 0 } }));
    socket.onmessage = ({ data }) => JSON.parse(data).msg_list?.forEach(count); 0`);
  await isListening(live);
  return { live, run };
}

const signal = { sig_no: NUMBER, data: { page: 3, text: '同学们好，请看下一页。' } };
const rounded = (value) => Math.round(value * 10) / 10;

async function measureSignals(bench, school, client) {
  const room = await client.enter();
  const [ours, bare] = [room, await openBarePage(bench, school)].map(({ live, run }) =>
    timesOf(() => live.push(signal), run),
  );
  const [bursts, bareBursts] = [[], []];
  for (let round = 0; round < LONG_CLASS / BURST; round++) {
    bursts.push(await ours.burst());
    if (round < 5) bareBursts.push(await bare.burst());
  }
  const single = { ours: rounded(await ours.percentile99()), beside: rounded(await bare.percentile99()) };
  await room.leave();
  const each = (time) => rounded((time * 1000) / BURST);
  return [
    { name: `a burst of ${BURST}`, ours: rounded(median(bursts)), beside: rounded(median(bareBursts)), unit: 'ms' },
    { name: '99th percentile of one signal', ...single, unit: 'ms' },
    {
      name: `a signal at the ${LONG_CLASS}th, beside the first`,
      ours: each(bursts.at(-1)),
      beside: each(bursts[0]),
      unit: 'µs',
    },
  ];
}

async function measureClasses(client) {
  const memory = [];
  for (let round = 1; round <= CLASSES; round++) {
    const { live, run, leave } = await client.enter();
    await run('expect(100)');
    for (let index = 0; index < 100; index++) live.push(signal);
    await run('arrived.then(() => 0)');
    await leave();
    if (round !== WARM && round !== CLASSES) continue;
    await pause(2000);
    memory.push(Math.round(await memoryOf(client.pid)));
  }
  const name = `memory after ${CLASSES} connected classes, beside that after ${WARM}`;
  return [{ name, ours: memory[1], beside: memory[0], unit: 'MB' }];
}

/** Each measurement has a client of its own: what a long class leaves behind would hide what short ones do. */
const withClient = (measure) =>
  Bench.run(async (bench) => {
    const school = await bench.school();
    return measure(bench, school, await startClient(bench, school));
  });

export const run = async () => [
  ...(await withClient(measureSignals)),
  ...(await withClient((_bench, _school, client) => measureClasses(client))),
];
