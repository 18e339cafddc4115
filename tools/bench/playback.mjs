// A downloaded lesson in the playback player, beside a bare new window with a video element on the same segments: from
// the click to the first picture, and the processor time while it plays.
import { processorTime } from './support/processorTime.mjs';
import { Bench, median, pause, until } from './support.mjs';

const UID = 7;
const ROUNDS = 7;
const SECONDS = 5;
const START_MS = 120_000;

/** The time of a video's first picture, told by a later one where that has been missed. */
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

export const run = () =>
  Bench.run(async (bench) => {
    const school = await bench.school();
    const { downloadTask, recordings, streamUrl } = await bench.parts(`export * from './school/recordings';`);
    const client = await bench.client(await school.runtimeFile(bench.folder));
    const windows = async () => (await client.ask({ do: 'windows' })) ?? [];
    const find = (fits) => until(async () => (await windows()).find(fits), START_MS);
    const home = await find(({ url, title, visible }) => visible && title && url.includes('/home'));

    const task = downloadTask(recordings.single, UID);
    await client.ask({ do: 'store', set: { 'appInfo.uid': UID } });
    const { path } = await client.run(
      home.pageId,
      `new Promise((done) => new KCefClient.LectureDownloadManager()
        .startDownload(${JSON.stringify(task)}, (report) => report.type === 'done' && done(report)))`,
    );

    const query = new URLSearchParams({ lessonVideo: path, lessonId: '7101', lessonName: task.extInfo.title });
    const address = `https://client.invalid/elearning/course/local_videoplayer?os=stuwin&${query}`;
    // What a click in the list of kept lessons does: it asks about the network, and opens the lesson on the answer.
    await client.run(
      home.pageId,
      `KCefClient.addEventListener('RetIsNetWorkAlive', () =>
        KCefClient.invokeMethod('GoClassRoom', ${JSON.stringify(address)}))`,
    );
    const open = async () => {
      const start = await client.run(
        home.pageId,
        `(() => { const now = Date.now(); KCefClient.invokeMethod('IsNetWorkAlive'); return now; })()`,
      );
      return { start, room: await find(({ url }) => url.includes('/win-client-player/')) };
    };
    const leave = async ({ pageId }) => {
      await client.run(pageId, `void setTimeout(() => KCefClient.invokeMethod('VideoShowExit'))`);
      await until(async () => (await windows()).length === 1);
    };
    // The list leaves the lesson in the storage of the built-in pages.
    const { room } = await open();
    const lesson = JSON.stringify(JSON.stringify({ ...task.extInfo, path }));
    await until(() => client.run(room.pageId, `document.readyState === 'complete'`));
    await client.run(room.pageId, `localStorage.setItem('current_playback_cache', ${lesson})`);
    await leave(room);

    // As large as the player shows it.
    const look = 'width: calc(100vw - 280px); height: calc(100vh - 108px)';
    const video = `<video src="${streamUrl('fractions')}" style="${look}" autoplay muted></video>`;
    school.answer('/bare', { body: `<!doctype html><body style="margin: 0">${video}` });
    const bare = await bench.browser(school);
    const openBare = async () => {
      const start = Date.now();
      const params = { url: school.url('static', '/bare'), newWindow: true, width: 1920, height: 1080 };
      const { targetId } = await bare.ask({ method: 'Target.createTarget', params });
      const { sessionId } = await bare.ask({ method: 'Target.attachToTarget', params: { targetId, flatten: true } });
      const evaluate = async (expression) => {
        const question = { expression, awaitPromise: true, returnByValue: true };
        return (await bare.ask({ method: 'Runtime.evaluate', params: question, sessionId }))?.result?.value;
      };
      const picture = await until(() => evaluate(`location.host && ${firstPicture('video')}`));
      return {
        picture: picture - start,
        close: () => bare.ask({ method: 'Target.closeTarget', params: { targetId } }),
      };
    };

    /** Milliseconds of the processor for a second of the lesson. */
    const use = async ({ pid }) => {
      await pause(2000);
      const before = await processorTime(pid);
      await pause(SECONDS * 1000);
      return Math.round(((await processorTime(pid)) - before) / SECONDS);
    };

    const [first, uncovered, time] = [0, 1, 2].map(() => ({ ours: [], beside: [] }));
    for (let round = 0; round < ROUNDS; round++) {
      const player = await open();
      const code = `location.search && ${firstPicture('#listener video')}`;
      first.ours.push((await until(() => client.run(player.room.pageId, code))) - player.start);
      await until(async () => (await windows()).length === 2);
      uncovered.ours.push(Date.now() - player.start);
      if (round < 3) time.ours.push(await use(client.child));
      await leave(player.room);
      const { picture, close } = await openBare();
      first.beside.push(picture);
      if (round < 3) time.beside.push(await use(bare.child));
      await close();
    }
    const medians = ({ ours, beside }) => ({ ours: median(ours), beside: median(beside) });
    return [
      { name: 'from the click to the first picture', ...medians(first), unit: 'ms' },
      { name: 'until the loading page no longer covers it', ours: median(uncovered.ours), unit: 'ms' },
      { name: 'processor time for a second of the lesson', ...medians(time), unit: 'ms' },
    ];
  });
