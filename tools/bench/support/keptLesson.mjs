// Opens a downloaded lesson as from the list of kept lessons, and bare windows of a browser to compare it with.
import { until } from '../support.mjs';

/** The longest that a pupil should wait for a lesson that is on the disk. */
export const IN_SIGHT_MS = 500;

const UID = 7;
const START_MS = 120_000;

/** `roomOf` gets the lesson's task and its path on disk, and returns what the list passes to the class entry. */
export async function keepLesson(bench, pick, roomOf) {
  const school = await bench.school();
  const { downloadTask, recordings, streamUrl } = await bench.parts(`export * from './school/recordings';`);
  const client = await bench.client(await school.runtimeFile(bench.folder));
  const windows = async () => (await client.ask({ do: 'windows' })) ?? [];
  const find = (fits) => until(async () => (await windows()).find(fits), START_MS);
  const home = await find(({ url, title, visible }) => visible && title && url.includes('/home'));

  const task = downloadTask(pick(recordings), UID);
  await client.ask({ do: 'store', set: { 'appInfo.uid': UID } });
  const { path } = await client.run(
    home.pageId,
    `new Promise((done) => new KCefClient.LectureDownloadManager()
      .startDownload(${JSON.stringify(task)}, (report) => report.type === 'done' && done(report)))`,
  );
  // A click in the list first asks whether there is a network. The lesson opens when the answer comes.
  await client.run(
    home.pageId,
    `KCefClient.addEventListener('RetIsNetWorkAlive', () =>
      KCefClient.invokeMethod('GoClassRoom', ${JSON.stringify(roomOf(task, path))}))`,
  );
  const click = `(() => { const now = Date.now(); KCefClient.invokeMethod('IsNetWorkAlive'); return now; })()`;
  return {
    school,
    client,
    streamUrl,
    lesson: { ...task.extInfo, path },
    open: async (page) => {
      const start = await client.run(home.pageId, click);
      return { start, room: await find(({ url }) => url.includes(page)) };
    },
    /** Waits until there are so many windows. As long as the loading page is open, there are three. */
    windowsAre: (count) => until(async () => (await windows()).length === count),
  };
}

/** Opens new windows of a browser without the client. `page` is the whole document. */
export async function bareWindows(bench, school, page, size = {}) {
  school.answer('/bare', { body: page });
  const browser = await bench.browser(school);
  return {
    browser,
    open: async () => {
      const params = { url: school.url('static', '/bare'), newWindow: true, ...size };
      const { targetId } = await browser.ask({ method: 'Target.createTarget', params });
      return { close: () => browser.ask({ method: 'Target.closeTarget', params: { targetId } }) };
    },
  };
}
