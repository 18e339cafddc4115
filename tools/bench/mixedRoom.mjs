// The time from the click on a downloaded mixed-room lesson to its first picture, beside a bare new window with a video
// element on the same segments. Also the client's memory before and after twenty lessons.
import { bareWindows, keepLesson } from './support/keptLesson.mjs';
import { Bench, median, memoryOf, pause, until } from './support.mjs';

const TIMED = 7;
const LESSONS = 20;
/** The number of lessons after which the client and the browser have warmed up. */
const WARM = 5;

/** When the player draws its first picture, it gives the canvas the picture's size. */
const FIRST_PICTURE = `new Promise((done) => {
  const look = () => document.querySelector('#lbp-player[width]') && done(Date.now());
  new MutationObserver(look).observe(document, { subtree: true, attributeFilter: ['width'] });
  look();
})`;

const barePage = (stream) => `<!doctype html><video src="${stream}" autoplay muted></video>
  <script>document.querySelector('video').requestVideoFrameCallback(() => (window.firstPicture = Date.now()))</script>`;

const roomOf = ({ id, extInfo: { uid } }) =>
  JSON.stringify({ offline: true, url: 'file:///common_resource/mix-room-local/room.html', uid, id });

export const run = () =>
  Bench.run(async (bench) => {
    const kept = await keepLesson(bench, ({ mixedRoom }) => mixedRoom, roomOf);
    const { school, client, streamUrl } = kept;
    const watch = async (isTimed) => {
      const { start, room } = await kept.open('/mix-room-local/');
      const picture = (await until(() => client.run(room.pageId, `location.search && ${FIRST_PICTURE}`))) - start;
      if (isTimed) await kept.windowsAre(2);
      const uncovered = Date.now() - start;
      await client.run(room.pageId, `void _kcef.invokeMethod('exitClassRoom')`);
      await kept.windowsAre(1);
      return { picture, uncovered };
    };

    const bare = await bareWindows(bench, school, barePage(streamUrl('adding')));
    const watchBare = async () => {
      const { start, run: evaluate, close } = await bare.open();
      const picture = await until(() => evaluate('window.firstPicture'));
      await close();
      return picture - start;
    };

    const times = [];
    const memory = [];
    for (let round = 1; round <= WARM + LESSONS; round++) {
      const isTimed = round > 1 && round <= TIMED + 1;
      const ours = await watch(isTimed);
      if (isTimed) times.push({ ...ours, bare: await watchBare() });
      if (round === WARM || round === WARM + LESSONS) {
        await pause(2000);
        memory.push(Math.round(await memoryOf(client.child.pid)));
      }
    }
    const middle = (name) => Math.round(median(times.map((one) => one[name])));
    return [
      {
        name: 'from the click to the first picture',
        ours: middle('picture'),
        beside: middle('bare'),
        unit: 'ms',
        aim: 1.5,
      },
      { name: 'until the loading page no longer covers it', ours: middle('uncovered'), unit: 'ms' },
      { name: `memory after ${LESSONS} lessons, beside that before`, ours: memory[1], beside: memory[0], unit: 'MB' },
    ];
  });
