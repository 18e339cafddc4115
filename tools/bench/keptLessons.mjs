// The start to the signed-in home page when many lessons have been kept over the years, beside a start without any.
import { once } from 'node:events';
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { Bench, median, until } from './support.mjs';

const ROUNDS = 7;
/** How many lessons the pupil has, and others who use the same account of the computer. */
const OWN = 500;
const OTHERS = 1000;
/** Milliseconds that the start may take longer. */
const PATIENCE = 200;
const DATA = 'client/appData/korvani';

const isUsable = `Boolean(document.querySelector('.left-nav') && !window._loading && localStorage.is_login)`;

export const run = () =>
  Bench.run(async (bench) => {
    const school = await bench.school({ homeApplication: true });
    const { signInAtStart, downloadTask, recordings, pupil } = await bench.parts(
      `export { signInAtStart } from './test/support/signIn';
       export { downloadTask, recordings } from './school/recordings';
       export { pupil } from './school/world';`,
    );
    const runtimeFile = await school.runtimeFile(bench.folder);
    const start = async () => {
      const client = await bench.client(runtimeFile);
      const isHome = ({ url, visible }) => visible && url.includes('/home');
      const { pageId } = await until(async () => (await client.ask({ do: 'windows' })).find(isHome));
      await until(() => client.run(pageId, isUsable));
      return { ...client, ms: Date.now() - client.startedAt };
    };

    /** Returns records of lessons, each with a folder that has only a playlist. */
    const keep = async (uid, count) => {
      const lessons = {};
      for (let id = 1; id <= count; id++) {
        const folder = join(bench.folder, DATA, 'DivoDadeviv/offlineFiles/video', `${uid}_${id}`);
        const path = join(folder, 'a.m3u8');
        await mkdir(folder);
        await writeFile(path, '#EXTM3U');
        lessons[id] = { ...downloadTask(recordings.mixedRoom, uid, `${id}`), total: 4, current: 4, status: 6, path };
      }
      return lessons;
    };

    // The first start signs in and makes the folders.
    signInAtStart(school);
    const first = await start();
    void first.ask({ do: 'quit' });
    await once(first.child, 'exit');
    const file = join(bench.folder, DATA, 'config.json');
    const store = JSON.parse(await readFile(file, 'utf8'));
    const { uid } = pupil;
    const lessons = { [uid]: await keep(uid, OWN), [uid + 1]: await keep(uid + 1, OTHERS) };

    const times = { none: [], many: [] };
    for (let round = 0; round < ROUNDS; round++) {
      for (const [kind, OFFLINE_CACHE_DATA] of Object.entries({ none: {}, many: lessons })) {
        await rm(`${file}.copy`, { force: true });
        await writeFile(file, JSON.stringify({ ...store, OFFLINE_CACHE_DATA }));
        const { child, ms } = await start();
        child.kill('SIGKILL');
        await once(child, 'exit');
        times[kind].push(ms);
      }
    }
    const [ours, beside] = [median(times.many), median(times.none)];
    const name = `${OWN} lessons of the pupil and ${OTHERS} of others, beside none`;
    return [{ name, ours, beside, aim: 1 + PATIENCE / beside, unit: 'ms' }];
  });
