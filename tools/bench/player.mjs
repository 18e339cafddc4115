// Plays a lesson's video into two canvases, beside a bare video element in the same page. Compares the processor time
// of the client with all of its browser's processes, and how many pictures were not shown.
import { processorTime } from './support/processorTime.mjs';
import { Bench, median, pause, until } from './support.mjs';

const ROUNDS = 3;
const SECONDS = 5;
const PICTURES_PER_SECOND = 25;

/**
 * Both players set the same two globals: `state()` gives the seconds played and the pictures shown
 * so far, `end()` stops the player. Only drawing into `lecture_rect` counts, so a picture that is
 * drawn into both canvases counts once. The counter is never reset, so only differences between
 * two states mean something. `scissorInfo` is inserted as source text and must read as an object
 * of comma-separated rectangles by canvas id.
 */
const page = (stream, scissorInfo) => `<!doctype html><title>Player</title><body style="margin:0;display:flex">.<script>
  let shown = 0;
  for (const name of ['drawImage', 'putImageData']) {
    const own = CanvasRenderingContext2D.prototype[name];
    CanvasRenderingContext2D.prototype[name] = function (...args) {
      if (this.canvas.id === 'lecture_rect') shown++;
      own.apply(this, args);
    };
  }
  const add = (tag, members) => document.body.appendChild(Object.assign(document.createElement(tag), members));
  const players = {
    async ours() {
      const canvas = Object.entries(${scissorInfo}).map(([id, rectangle]) =>
        ({ $canvas: add('canvas', { id, style: 'align-self:start' }), scissor: rectangle.split(',') }));
      const player = new ZI2Dodeve.KRVPLAYER.KrvMediaPlayerNew({ canvas });
      await player.setupPlayerSdk('1', '1');
      player.prepareAndPlay(player.distributePlayer(), '${stream}');
      await new Promise((done) => player.on('onFirstVideo', done));
      window.state = () => [player.getCurrentPosition(), shown];
      window.end = () => player.cleanupPlayerSdk();
    },
    async beside() {
      const video = add('video', { src: '${stream}' });
      await video.play();
      window.state = () => {
        const { totalVideoFrames, droppedVideoFrames } = video.getVideoPlaybackQuality();
        return [video.currentTime, totalVideoFrames - droppedVideoFrames];
      };
      window.end = () => (video.removeAttribute('src'), video.load());
    },
  };
</script>`;

export const run = () =>
  Bench.run(async (bench) => {
    const school = await bench.school();
    const { streamUrl, scissorInfo } = await bench.parts(`export * from './school/recordings';`);
    school.answer('/player', { body: page(streamUrl('adding'), scissorInfo) });
    const client = await bench.client(await school.runtimeFile(bench.folder));
    const find = (fits) => until(async () => (await client.ask({ do: 'windows' }))?.find(fits));
    const home = await find(({ url, visible }) => visible && url.includes('/home'));
    const enter = JSON.stringify({ enter: school.url('course', '/player') });
    // Encoded twice: `enter` is JSON text already, and the second pass turns it into a string
    // literal within the code that the page runs.
    await client.run(home.pageId, `KCefClient.invokeMethod('GoClassRoom', ${JSON.stringify(enter)})`);
    const { pageId } = await find(({ title, visible }) => visible && title === 'Player');
    await until(() => client.run(pageId, `document.readyState === 'complete'`));

    // The callback makes a new object for each of the two. A shared one would mix processor times
    // with dropped pictures.
    const [time, dropped] = [0, 1].map(() => ({ ours: [], beside: [] }));
    // The order is seconds played, pictures shown, processor time; the destructuring of the
    // differences below relies on it. The processor time covers the client's processes for either
    // player, since both run in this page.
    const state = async () => [...(await client.run(pageId, 'state()')), await processorTime(client.child.pid)];
    for (let round = 0; round < ROUNDS; round++) {
      for (const who of ['ours', 'beside']) {
        await client.run(pageId, `players.${who}()`);
        await pause(1000);
        const before = await state();
        await pause(SECONDS * 1000);
        // The seconds come from the player's own position, not from the clock. When playback
        // stalls, the expected number of pictures shrinks with it.
        const [seconds, shown, ms] = (await state()).map((value, index) => value - before[index]);
        time[who].push(Math.round(ms / seconds));
        // For 5 seconds, 125 pictures are expected; 123 shown make 2 dropped. Position and counter
        // needn't advance at the same moment, so a surplus is cut to 0.
        dropped[who].push(Math.max(0, Math.round(seconds * PICTURES_PER_SECOND) - shown));
        // Stops the player before its elements go, so that it doesn't add to the processor time of
        // the next one. This needs the `end` of the current player, which the next one replaces.
        await client.run(pageId, `end(), document.body.replaceChildren('.')`);
      }
    }
    const medians = ({ ours, beside }) => ({ ours: median(ours), beside: median(beside) });
    return [
      {
        name: 'processor time for a second in two canvases, beside a video element',
        ...medians(time),
        unit: 'ms',
        aim: 2,
      },
      { name: `dropped of ${SECONDS * PICTURES_PER_SECOND}`, ...medians(dropped), unit: 'pictures' },
    ];
  });
