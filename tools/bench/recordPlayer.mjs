// Plays a lesson in the record player, whole and with the teacher apart, beside a bare video element in the same page.
// Compares the processor time of the client with all of its browser's processes.
import { processorTime } from './support/processorTime.mjs';
import { Bench, median, pause, until } from './support.mjs';

const ROUNDS = 3;
const SECONDS = 5;

/** Runs in the page. All three show the lesson at the same size. */
function players(stream) {
  const place = (width, height) => {
    const element = document.createElement('div');
    element.style.cssText = `position: relative; width: ${width}px; height: ${height}px`;
    return document.body.appendChild(element);
  };
  const embed = (element) => {
    const plugin = document.createElement('embed');
    Object.assign(plugin, { type: 'application/x-ppapi-krecordplayer', width: '100%', height: '100%' });
    element.append(plugin);
    return plugin;
  };
  // The members of `more` come last, so they are added to the common parameters and would replace
  // those of the same name.
  const start = (plugin, more) => {
    const parameters = { url: stream, pos: 0, time_callback_spacing: 1000, ...more };
    plugin.postMessage({ method: 'start_player', parameters, callback: 'started' });
  };
  return {
    beside: () =>
      place(960, 540).append(
        Object.assign(document.createElement('video'), { src: stream, autoplay: true, width: 960 }),
      ),
    whole: () => start(embed(place(960, 540))),
    // The second plugin is set to its mode before the main one starts. The two rectangles lie side
    // by side, 960 + 320 = 1280 wide. Both are 4:3, like the boxes of 720 by 540 and 280 by 210,
    // so neither part is distorted.
    split() {
      const main = embed(place(720, 540));
      embed(place(280, 210)).postMessage({ method: 'set_mode', parameters: { mode: 'head' }, callback: '' });
      const parts = {
        stream_x: 0,
        stream_y: 0,
        stream_w: 960,
        stream_h: 720,
        head_x: 960,
        head_y: 0,
        head_w: 320,
        head_h: 240,
      };
      start(main, parts);
    },
  };
}

export const run = () =>
  Bench.run(async (bench) => {
    const school = await bench.school();
    const { streamUrl } = await bench.parts(`export * from './school/recordings';`);
    school.answer('/player', { body: '<!doctype html><title>Player</title><body style="margin:0">.' });
    const client = await bench.client(await school.runtimeFile(bench.folder));
    await until(async () =>
      (await client.ask({ do: 'windows' }))?.find(({ url, visible }) => visible && url.includes('/home')),
    );
    const { pageId } = await client.ask({ do: 'open', url: school.url('course', '/player') });
    await client.run(pageId, `window.players = (${players})(${JSON.stringify(streamUrl('adding'))})`);

    // The keys name the functions of `players` and set the order within a round.
    const time = { beside: [], whole: [], split: [] };
    // `whole` and `split` add only `embed` elements themselves, so this relies on the record
    // player bringing a `video` element into the page. The first one found is read.
    const state = async () => [
      await client.run(pageId, `document.querySelector('video').currentTime`),
      await processorTime(client.child.pid),
    ];
    for (let round = 0; round < ROUNDS; round++) {
      for (const who of Object.keys(time)) {
        await client.run(pageId, `players.${who}()`);
        // While there is no video, the comparison with undefined is false and the wait goes on.
        // Passing the first second keeps the start out of the measurement.
        await until(() => client.run(pageId, `document.querySelector('video')?.currentTime > 1`));
        const [from, before] = await state();
        await pause(SECONDS * 1000);
        const [to, after] = await state();
        // Per second of the lesson, not of the clock: 400 ms of processor time while the position
        // moves from 1.2 to 6.2 give 80.
        time[who].push(Math.round((after - before) / (to - from)));
        // A leftover video would be found first in the next turn and be read in place of the new
        // one. The pause afterwards gives the ended player time to finish its work.
        await client.run(pageId, `document.body.replaceChildren('.')`);
        await pause(500);
      }
    }
    const beside = median(time.beside);
    return [
      { name: 'processor time for a second, beside a video element', ours: median(time.whole), beside, unit: 'ms' },
      { name: 'the same with the teacher apart', ours: median(time.split), beside, unit: 'ms' },
    ];
  });
