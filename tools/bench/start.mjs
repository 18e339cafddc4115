// The time from the start of the process until the launch window is painted, and until the home page can be used.
import { join } from 'node:path';
import { once } from 'node:events';
import { Bench, copyFolder, median, until } from './support.mjs';

const ROUNDS = 5;

/** When a page was first painted and when it had loaded, in milliseconds since 1970. */
const times = `(() => {
  const [load] = performance.getEntriesByType('navigation');
  const [paint] = performance.getEntriesByType('paint');
  return load?.loadEventEnd && paint
    ? [performance.timeOrigin + paint.startTime, performance.timeOrigin + load.loadEventEnd]
    : null;
})()`;

export const run = () =>
  Bench.run(async (bench) => {
    const school = await bench.school();
    const runtimeFile = await school.runtimeFile(bench.folder);
    const used = { client: join(bench.folder, 'used-client'), browser: join(bench.folder, 'used-browser') };

    const startClient = async (data) => {
      const client = await bench.client(runtimeFile, { data });
      let launch = null;
      const home = await until(async () => {
        const windows = await client.ask({ do: 'windows' });
        const launching = windows.find(({ url }) => url.includes('/krvlaunch/'));
        if (launching) launch ??= await client.run(launching.pageId, times).catch(() => null);
        const shown = windows.find(({ url, visible }) => visible && url.includes('/home'));
        return shown && client.run(shown.pageId, times);
      });
      return { client, launch: launch && launch[0] - client.startedAt, home: home[1] - client.startedAt };
    };
    const startBrowser = async (profile) => {
      const browser = await bench.browser(school, { profile, url: school.url('www', '/home') });
      const [painted, loaded] = await until(() => browser.run(times));
      return { browser, painted: painted - browser.startedAt, loaded: loaded - browser.startedAt };
    };

    // The first start sets the profiles up.
    const [first, bare] = [await startClient(used.client), await startBrowser(used.browser)];
    const ended = [once(first.client.child, 'exit'), once(bare.browser.child, 'exit')];
    void first.client.ask({ do: 'quit' });
    void bare.browser.ask({ method: 'Browser.close' });
    await Promise.all(ended);

    const ours = [];
    const beside = [];
    for (let round = 0; round < ROUNDS; round++) {
      const [data, profile] = [join(bench.folder, `client-${round}`), join(bench.folder, `browser-${round}`)];
      await copyFolder(used.client, data);
      const start = await startClient(data);
      start.client.child.kill('SIGKILL');
      ours.push(start);
      await copyFolder(used.browser, profile);
      const other = await startBrowser(profile);
      other.browser.child.kill('SIGKILL');
      beside.push(other);
    }
    const middle = (all, key) => Math.round(median(all.map((one) => one[key]).filter((time) => time !== null)));
    return [
      {
        name: 'start to the launch window painted',
        ours: middle(ours, 'launch'),
        beside: middle(beside, 'painted'),
        unit: 'ms',
      },
      {
        name: 'start to the usable home page',
        ours: middle(ours, 'home'),
        beside: middle(beside, 'loaded'),
        aim: 1.3,
        unit: 'ms',
      },
    ];
  });
