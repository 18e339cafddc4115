// Times signals from the school's live service to the callback of a room page: one by one, as a teacher sends them, and
// in a burst, as after a lost connection, beside a bare page with its own WebSocket. Also compares signals at the end of
// a long class with those at its beginning.
import { Bench, median, pause, until } from './support.mjs';
import { burst, COUNTER, isListening, now, signal, startPupil } from './support/lecture.mjs';

const BURST = 10_000;
const LONG_CLASS = 100_000;
const SINGLES = 1000;
/** Nobody notices a page that turns this much later. */
const UNNOTICED_MS = 10;

/** Like the client's socket, this one is encrypted. */
async function openBarePage(bench, school) {
  const live = school.live.room(1_000_000);
  const { connSign, idc } = live.config(1).longConnSign;
  school.answer('/bare', { body: '<!doctype html>A page.' });
  const { run } = await bench.browser(school, { url: school.url('course', '/bare') });
  await until(() => run('location.pathname === "/bare" && document.readyState === "complete"'));
  await run(`${COUNTER}
    window.socket = new WebSocket('wss://${idc.idcList[0].wssHost}/elive?secsign=${connSign}', 'push');
    socket.onopen = () => socket.send(JSON.stringify({ sig_no: 50002, data: { cur_ver_id: 0 } }));
    socket.onmessage = ({ data }) => JSON.parse(data).msg_list?.forEach(count); 0`);
  await isListening(live);
  return { live, run };
}

async function percentile99({ live, run }) {
  await run(`expect(${SINGLES})`);
  const sent = [];
  for (let round = 0; round < SINGLES; round++) {
    sent.push(now());
    live.push(signal);
    await pause(4);
  }
  const times = (await run('arrived')).map((time, index) => time - sent[index]);
  return times.sort((one, other) => one - other)[SINGLES * 0.99 - 1];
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
    // The warm-up has its own class: a slow first burst in the measured one would hide that later bursts get slower.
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
      { ...row('99th percentile of one signal', 'ms', await percentile99(room)), aim: UNNOTICED_MS },
      row(`a signal at the end of ${LONG_CLASS}, beside one at the beginning`, 'µs', late, early),
    ];
  });
