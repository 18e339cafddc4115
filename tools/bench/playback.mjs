// Plays a downloaded lesson in the playback player, beside a bare new window with a video element on the same segments.
// Measures the time from the click to the first picture, and the processor time while the lesson plays.
import { bareWindows, keepLesson } from './support/keptLesson.mjs';
import { processorTime } from './support/processorTime.mjs';
import { Bench, median, pause, until } from './support.mjs';

const ROUNDS = 7;
const SECONDS = 5;
const PLAYER = '/win-client-player/';

/** The time of a video's first picture. If that was missed, it is calculated from a later one. */
const firstPicture = (selector) => `new Promise((done) => {
  const look = () => {
    const video = document.querySelector('${selector}');
    if (!video) return;
    observer.disconnect();
    video.requestVideoFrameCallback((_now, { presentedFrames }) => done(Date.now() - 40 * (presentedFrames - 1)));
  };
  const observer = new MutationObserver(look);
  observer.observe(document, { subtree: true, childList: true });
  look();
})`;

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

    const [first, uncovered, time] = [0, 1, 2].map(() => ({ ours: [], beside: [] }));
    for (let round = 0; round < ROUNDS; round++) {
      const player = await kept.open(PLAYER);
      const code = `location.search && ${firstPicture('#listener video')}`;
      first.ours.push((await until(() => client.run(player.room.pageId, code))) - player.start);
      await kept.windowsAre(2);
      uncovered.ours.push(Date.now() - player.start);
      if (round < 3) time.ours.push(await use(client.child));
      await leave(player.room);
      const window = await bare.open();
      first.beside.push((await until(() => window.run(`location.host && ${firstPicture('video')}`))) - window.start);
      if (round < 3) time.beside.push(await use(bare.browser.child));
      await window.close();
    }
    const medians = ({ ours, beside }) => ({ ours: median(ours), beside: median(beside) });
    return [
      { name: 'from the click to the first picture', ...medians(first), unit: 'ms', aim: 1.5 },
      { name: 'until the loading page no longer covers it', ours: median(uncovered.ours), unit: 'ms' },
      { name: 'processor time for a second of the lesson', ...medians(time), unit: 'ms' },
    ];
  });
