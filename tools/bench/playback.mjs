// Plays a downloaded lesson in the playback player. Measures the time from the click until the pupil sees its picture: the
// loading page has gone by then. Also the processor time while the lesson plays, beside a bare window with a video element
// on the same segments.
import { bareWindows, IN_SIGHT_MS, keepLesson } from './support/keptLesson.mjs';
import { processorTime } from './support/processorTime.mjs';
import { Bench, median, pause, until } from './support.mjs';

const ROUNDS = 7;
/** In so many of them, the processor time is measured as well. */
const BUSY_ROUNDS = 3;
const SECONDS = 5;
const PLAYER = '/win-client-player/';

/** The player's video has a picture. */
const HAS_PICTURE = `document.querySelector('#listener video')?.readyState >= 2`;

const roomOf = ({ extInfo }, path) => {
  const query = new URLSearchParams({ lessonVideo: path, lessonId: '7101', lessonName: extInfo.title });
  return `https://client.invalid/elearning/course/local_videoplayer?os=stuwin&${query}`;
};

export const run = () =>
  Bench.run(async (bench) => {
    const kept = await keepLesson(bench, ({ single }) => single, roomOf);
    const { school, client, streamUrl } = kept;
    const leave = async ({ pageId }) => {
      await client.run(pageId, `void setTimeout(() => KCefClient.invokeMethod('VideoShowExit'))`);
      await kept.windowsAre(1);
    };
    // The list of kept lessons writes the lesson into the storage of the built-in pages, where the player reads it.
    const { room } = await kept.open(PLAYER);
    const lesson = JSON.stringify(JSON.stringify(kept.lesson));
    await until(() => client.run(room.pageId, `document.readyState === 'complete'`));
    await client.run(room.pageId, `localStorage.setItem('current_playback_cache', ${lesson})`);
    await leave(room);

    // The video is as large as in the player.
    const look = 'width: calc(100vw - 280px); height: calc(100vh - 108px)';
    const video = `<video src="${streamUrl('fractions')}" style="${look}" autoplay muted></video>`;
    const page = `<!doctype html><body style="margin: 0">${video}`;
    const bare = await bareWindows(bench, school, page, { width: 1920, height: 1080 });

    /** Milliseconds of the processor for a second of the lesson. */
    const use = async ({ pid }) => {
      await pause(2000);
      const before = await processorTime(pid);
      await pause(SECONDS * 1000);
      return Math.round(((await processorTime(pid)) - before) / SECONDS);
    };

    const inSight = [];
    const time = { ours: [], beside: [] };
    for (let round = 0; round < ROUNDS; round++) {
      const player = await kept.open(PLAYER);
      await until(() => client.run(player.room.pageId, HAS_PICTURE));
      await kept.windowsAre(2);
      inSight.push(Date.now() - player.start);
      if (round < BUSY_ROUNDS) time.ours.push(await use(client.child));
      await leave(player.room);
      if (round >= BUSY_ROUNDS) continue;
      const window = await bare.open();
      time.beside.push(await use(bare.browser.child));
      await window.close();
    }
    return [
      { name: 'from the click until the lesson is in sight', ours: median(inSight), unit: 'ms', aim: IN_SIGHT_MS },
      {
        name: 'processor time for a second of the lesson',
        ours: median(time.ours),
        beside: median(time.beside),
        unit: 'ms',
      },
    ];
  });
