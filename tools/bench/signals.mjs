// Signals from the school's live service to the callback of a room page, beside a bare page with a WebSocket of its own:
// a burst, and single ones. And what a signal costs late in a long class.
import { Bench, median, pause, until } from './support.mjs';
import { burst, COUNTER, isListening, now, signal, startPupil } from './support/lecture.mjs';

const BURST = 10_000;
const LONG_CLASS = 100_000;
const SINGLES = 1000;

/** Its socket is not encrypted, as the client's first one is not; for that the page must not be either. */
async function openBarePage(bench, school) {
  const live = school.live.room(1_000_000);
  const { connSign, idc } = live.config(1).longConnSign;
  school.answer('/bare', { body: '<!doctype html>A page.' });
  const { run } = await bench.browser(school, { url: school.url('course', '/bare').replace('https:', 'http:') });
  await until(() => run('location.pathname === "/bare" && document.readyState === "complete"'));
  await run(`${COUNTER}
    window.socket = new WebSocket('ws://${idc.idcList[0].wsHost}/elive?secsign=${connSign}', 'push');
    socket.onopen = () => socket.send(JSON.stringify({ sig_no: 50002, data: { cur_ver_id: 0 } }));
    socket.onmessage = ({ data }) => JSON.parse(data).msg_list?.forEach(count); 0`);
  await isListening(live);
  return { live, run };
}

/** The sides take turns, so that whatever else the machine does meets both alike. */
async function percentiles99(sides) {
  for (const { run } of sides) await run(`expect(${SINGLES})`);
  const sent = sides.map(() => []);
  for (let round = 0; round < SINGLES; round++) {
    for (const [side, { live }] of sides.entries()) {
      sent[side].push(now());
      live.push(signal);
      await pause(2);
    }
  }
  return Promise.all(
    sides.map(async ({ run }, side) => {
      const times = (await run('arrived')).map((time, index) => time - sent[side][index]);
      return times.sort((one, other) => one - other)[SINGLES * 0.99 - 1];
    }),
  );
}

const row = (name, unit, ...figures) => {
  const [ours, beside] = figures.map((figure) => Math.round(figure * 10) / 10);
  return { name, ours, beside, unit };
};

export const run = () =>
  Bench.run(async (bench) => {
    const school = await bench.school();
    const pupil = await startPupil(bench, school);
    const bare = await openBarePage(bench, school);
    // In a class of its own: a cold first burst would hide that later ones grow dearer.
    const warming = await pupil.enter();
    for (const side of [warming, bare]) await burst(side, BURST);
    await warming.leave();

    const room = await pupil.enter();
    const [bursts, bareBursts] = [[], []];
    while (bursts.length * BURST < LONG_CLASS) {
      bursts.push(await burst(room, BURST));
      bareBursts.push(await burst(bare, BURST));
    }
    const each = (times) => (median(times) * 1000) / BURST;
    const [late, early] = [each(bursts.slice(-3)), each(bursts.slice(0, 3))];
    return [
      { ...row(`a burst of ${BURST}`, 'ms', median(bursts), median(bareBursts)), aim: 1.5 },
      { ...row('99th percentile of one signal', 'ms', ...(await percentiles99([room, bare]))), aim: 1.5 },
      row(`a signal at the end of ${LONG_CLASS}, beside one at the beginning`, 'µs', late, early),
    ];
  });
