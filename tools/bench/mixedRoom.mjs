// The time from the click on a downloaded mixed-room lesson until the pupil sees its picture: the loading page has gone
// by then. Also the client's memory before and after twenty lessons.
import { IN_SIGHT_MS, keepLesson } from './support/keptLesson.mjs';
import { Bench, median, memoryOf, pause, until } from './support.mjs';

const TIMED = 7;
const LESSONS = 20;
/** The number of lessons after which the client and the browser have warmed up. */
const WARM = 5;

/** When the player draws its first picture, it gives the canvas the picture's size. */
const FIRST_PICTURE = `new Promise((done) => {
  const look = () => document.querySelector('#lbp-player[width]') && done(true);
  new MutationObserver(look).observe(document, { subtree: true, attributeFilter: ['width'] });
  look();
})`;

const roomOf = ({ id, extInfo: { uid } }) =>
  JSON.stringify({ offline: true, url: 'file:///common_resource/mix-room-local/room.html', uid, id });

export const run = () =>
  Bench.run(async (bench) => {
    const kept = await keepLesson(bench, ({ mixedRoom }) => mixedRoom, roomOf);
    const { client } = kept;
    const watch = async () => {
      const { start, room } = await kept.open('/mix-room-local/');
      await until(() => client.run(room.pageId, `location.search && ${FIRST_PICTURE}`));
      await kept.windowsAre(2);
      const time = Date.now() - start;
      await client.run(room.pageId, `void _kcef.invokeMethod('exitClassRoom')`);
      await kept.windowsAre(1);
      return time;
    };

    const times = [];
    const memory = [];
    for (let round = 1; round <= WARM + LESSONS; round++) {
      const time = await watch();
      if (round > 1 && round <= TIMED + 1) times.push(time);
      if (round === WARM || round === WARM + LESSONS) {
        await pause(2000);
        memory.push(Math.round(await memoryOf(client.child.pid)));
      }
    }
    return [
      { name: 'from the click until the lesson is in sight', ours: median(times), unit: 'ms', aim: IN_SIGHT_MS },
      { name: `memory after ${LESSONS} lessons, beside that before`, ours: memory[1], beside: memory[0], unit: 'MB' },
    ];
  });
