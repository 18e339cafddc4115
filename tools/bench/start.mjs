// The time from the start of the process until the launch window is painted, and until the home page can be used. The
// latter also on a slow computer.
import { join } from 'node:path';
import { once } from 'node:events';
import { Bench, copyClient, copyFolder, median, until } from './support.mjs';
import { emptyGroup, halfCore, removeGroup } from './support/halfCore.mjs';

const ROUNDS = 5;
const SLOW_ROUNDS = 3;
/** The longest that a start may take with half a core. */
const SLOW_MS = 180_000;

/** When a page was first painted and when it had loaded, in milliseconds since 1970. */
const times = `(() => {
  const [load] = performance.getEntriesByType('navigation');
  const [paint] = performance.getEntriesByType('paint');
  return load?.loadEventEnd && paint
    ? [performance.timeOrigin + paint.startTime, performance.timeOrigin + load.loadEventEnd]
    : null;
})()`;

const middle = (all, key) => Math.round(median(all.map((one) => one[key]).filter((time) => time !== null)));

export const run = () =>
  Bench.run(async (bench) => {
    const school = await bench.school();
    const runtimeFile = await school.runtimeFile(bench.folder);
    const used = { client: join(bench.folder, 'used-client'), browser: join(bench.folder, 'used-browser') };
    // On a slow computer, frequent questions would take a part of what they measure.
    const waitFor = (question) => (bench.group ? until(question, SLOW_MS, 250) : until(question));

    const startClient = async (data) => {
      const client = await bench.client(runtimeFile, { data });
      let launch = null;
      const home = await waitFor(async () => {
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
      const [painted, loaded] = await waitFor(() => browser.run(times));
      return { browser, painted: painted - browser.startedAt, loaded: loaded - browser.startedAt };
    };

    // The first start sets the profiles up.
    const [first, bare] = [await startClient(used.client), await startBrowser(used.browser)];
    const ended = [once(first.client.child, 'exit'), once(bare.browser.child, 'exit')];
    void first.client.ask({ do: 'quit' });
    void bare.browser.ask({ method: 'Browser.close' });
    await Promise.all(ended);

    const kill = async ({ child }) => {
      child.kill('SIGKILL');
      if (bench.group) await emptyGroup(bench.group);
    };
    let copies = 0;
    /** Starts the client and the bare browser by turns. */
    const compare = async (rounds) => {
      const [ours, beside] = [[], []];
      for (let round = 0; round < rounds; round++) {
        const [data, profile] = ['client', 'browser'].map((name) => join(bench.folder, `${name}-${++copies}`));
        await copyClient(used.client, data);
        const start = await startClient(data);
        await kill(start.client);
        ours.push(start);
        await copyFolder(used.browser, profile);
        const other = await startBrowser(profile);
        await kill(other.browser);
        beside.push(other);
      }
      return { ours, beside };
    };

    const usual = await compare(ROUNDS);
    const rows = [
      {
        name: 'start to the launch window painted',
        ours: middle(usual.ours, 'launch'),
        beside: middle(usual.beside, 'painted'),
        unit: 'ms',
      },
      {
        name: 'start to the usable home page',
        ours: middle(usual.ours, 'home'),
        beside: middle(usual.beside, 'loaded'),
        aim: 2,
        unit: 'ms',
      },
    ];

    try {
      bench.group = await halfCore();
    } catch (error) {
      console.log(`  Not measured with half a processor core, since that needs cgroups: ${error.message}`);
      return rows;
    }
    bench.closers.push(() => removeGroup(bench.group));
    const slow = await compare(SLOW_ROUNDS);
    rows.push({
      name: 'the same with half a processor core',
      ours: middle(slow.ours, 'home'),
      beside: middle(slow.beside, 'loaded'),
      aim: 2,
      unit: 'ms',
    });
    return rows;
  });
