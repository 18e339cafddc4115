// From the click on a downloaded mixed-room lesson to its first picture, beside a bare new window with a video
// element on the same segments. And what twenty lessons leave behind in the client's memory.
import { Bench, median, memoryOf, pause, until } from './support.mjs';

const UID = 7;
const TIMED = 7;
const LESSONS = 20;
/** Before these the client and the browser still warm up. */
const WARM = 5;
const START_MS = 120_000;

/** The player gives a canvas the size of its picture as it draws the first. */
const FIRST_PICTURE = `new Promise((done) => {
  const look = () => document.querySelector('#lbp-player[width]') && done(Date.now());
  new MutationObserver(look).observe(document, { subtree: true, attributeFilter: ['width'] });
  look();
})`;

const barePage = (stream) => `<!doctype html><video src="${stream}" autoplay muted></video>
  <script>document.querySelector('video').requestVideoFrameCallback(() => (window.firstPicture = Date.now()))</script>`;

export const run = () =>
  Bench.run(async (bench) => {
    const school = await bench.school();
    const { downloadTask, recordings, streamUrl } = await bench.parts(`export * from './school/recordings';`);
    const client = await bench.client(await school.runtimeFile(bench.folder));
    const windows = async () => (await client.ask({ do: 'windows' })) ?? [];
    const find = (fits) => until(async () => (await windows()).find(fits), START_MS);
    const home = await find(({ url, title, visible }) => visible && title && url.includes('/home'));

    const task = downloadTask(recordings.mixedRoom, UID);
    await client.ask({ do: 'store', set: { 'appInfo.uid': UID } });
    await client.run(
      home.pageId,
      `new Promise((done) => new KCefClient.LectureDownloadManager()
        .startDownload(${JSON.stringify(task)}, ({ type }) => type === 'done' && done()))`,
    );

    const option = { offline: true, url: 'file:///common_resource/mix-room-local/room.html', uid: UID, id: task.id };
    // What a click in the list of kept lessons does: it asks about the network, and opens the lesson on the answer.
    await client.run(
      home.pageId,
      `KCefClient.addEventListener('RetIsNetWorkAlive', () =>
        KCefClient.invokeMethod('GoClassRoom', ${JSON.stringify(JSON.stringify(option))}))`,
    );
    const click = `(() => { const now = Date.now(); KCefClient.invokeMethod('IsNetWorkAlive'); return now; })()`;
    const watch = async (isTimed) => {
      const start = await client.run(home.pageId, click);
      const room = await find(({ url }) => url.includes('/mix-room-local/'));
      const picture = (await until(() => client.run(room.pageId, `location.search && ${FIRST_PICTURE}`))) - start;
      if (isTimed) await until(async () => (await windows()).length === 2);
      const uncovered = Date.now() - start;
      await client.run(room.pageId, `void _kcef.invokeMethod('exitClassRoom')`);
      await until(async () => (await windows()).length === 1);
      return { picture, uncovered };
    };

    school.answer('/bare', { body: barePage(streamUrl('adding')) });
    const bare = await bench.browser(school);
    const watchBare = async () => {
      const start = Date.now();
      const params = { url: school.url('static', '/bare'), newWindow: true };
      const { targetId } = await bare.ask({ method: 'Target.createTarget', params });
      const { sessionId } = await bare.ask({ method: 'Target.attachToTarget', params: { targetId, flatten: true } });
      const question = { method: 'Runtime.evaluate', params: { expression: 'window.firstPicture' }, sessionId };
      const picture = await until(async () => (await bare.ask(question))?.result?.value);
      await bare.ask({ method: 'Target.closeTarget', params: { targetId } });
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
      { name: 'from the click to the first picture', ours: middle('picture'), beside: middle('bare'), unit: 'ms' },
      { name: 'until the loading page no longer covers it', ours: middle('uncovered'), unit: 'ms' },
      { name: `memory after ${LESSONS} lessons, beside that before`, ours: memory[1], beside: memory[0], unit: 'MB' },
    ];
  });
