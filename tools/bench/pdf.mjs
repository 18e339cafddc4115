// Opens a PDF of 320 pages from the materials of a course, beside the viewer of a bare browser. Measures the time to
// its first page, and the memory that it takes after scrolling through all pages.
import { readFile } from 'node:fs/promises';
import { PNG } from 'pngjs';
import { Bench, median, pause, until } from './support.mjs';
import { processTree } from './support/processorTime.mjs';

const ROUNDS = 3;
const PAGES = 320;
/** A part of the window in which both viewers show text of the first page. */
const CLIP = { x: 350, y: 200, width: 150, height: 200 };
const LONGEST_PICTURE_MS = 2000;
/**
 * Both viewers move by this much per step: 320 * 1500 = 480000 is covered in 192 steps. With the
 * pause of 50 ms after each, scrolling takes at least 9.6 seconds.
 */
const STEP = 2500;
const ALL_PAGES = PAGES * 1500;

const MATERIALS = '/course-detail/course-materials?courseId=710&subjectId=2';
const openPdf = `document.querySelector('.material .open').click()`;
const scroller = `document.querySelector('.preview-pdf .scroller')`;

/** Whether `CLIP` shows black on white. The picture is of the whole window, since one of a part can be empty. */
function isText(picture) {
  if (!picture) return false;
  // Only the width and height of `CLIP` count here: they give an empty picture of 150 * 200 * 4 =
  // 120000 bytes. The copy then needs a source of at least 500 by 400 pixels, or pngjs throws.
  const { data } = new PNG(CLIP);
  PNG.bitblt(
    PNG.sync.read(Buffer.from(picture, 'base64')),
    { data, ...CLIP },
    CLIP.x,
    CLIP.y,
    CLIP.width,
    CLIP.height,
    0,
    0,
  );
  // Each pixel has four bytes, so every fourth index is its red value. Both a nearly black and a
  // fully white pixel are required: a blank white page fails the first test, a dark or grey one
  // the second.
  const has = (isSo) => data.some((value, index) => index % 4 === 0 && isSo(value));
  return has((value) => value < 20) && has((value) => value === 255);
}

/**
 * Pss divides a shared page among the processes that use it, so the sum over the tree doesn't
 * count it repeatedly. A process that ends before its file is read counts as 0. The kernel reports
 * kB, hence the division.
 */
async function memoryBelow(root) {
  const shares = (await processTree(root)).map(async ({ pid }) =>
    Number(/^Pss:\s+(\d+)/m.exec(await readFile(`/proc/${pid}/smaps_rollup`, 'utf8').catch(() => ''))?.[1] ?? 0),
  );
  return (await Promise.all(shares)).reduce((sum, share) => sum + share, 0) / 1024;
}

async function client(bench, school) {
  const { child, ask, run } = await bench.client(await school.runtimeFile(bench.folder));
  const isHome = ({ url }) => url.includes('#/program');
  const { id, pageId } = await until(async () => (await ask({ do: 'windows' }))?.find(isHome), 120_000);
  return {
    pid: child.pid,
    async prepare() {
      // The mark lives on the old document's window and vanishes with it. Without it, the next
      // check could be answered by the old page, which may still have its `.left-nav` before the
      // reload takes effect.
      await run(pageId, `isLeft = true; history.replaceState(null, '', '#/program'); location.reload()`);
      await until(() => run(pageId, '!window.isLeft && Boolean(document.querySelector(".left-nav"))'));
      const router = 'document.getElementById("app").__vue_app__.config.globalProperties.$router';
      await run(pageId, `${router}.push('${MATERIALS}').then(() => null)`);
      await until(() => run(pageId, 'document.querySelector(".material") !== null'));
    },
    open: () => run(pageId, openPdf),
    picture: () => ask({ do: 'picture', window: id }),
    scroll: () => run(pageId, `${scroller}.scrollTop += ${STEP}`),
  };
}

async function browser(bench, school) {
  const { child, ask, sessionId } = await bench.browser(school);
  const send = (method, params) => ask({ method, params, sessionId });
  const wheel = { type: 'mouseWheel', x: 500, y: 400, deltaX: 0, deltaY: STEP };
  return {
    pid: child.pid,
    prepare: () => send('Page.navigate', { url: 'about:blank' }),
    open: () => send('Page.navigate', { url: school.url('static', '/media/handout.pdf') }),
    // A picture that is asked for while the browser changes to its viewer never comes.
    async picture() {
      const asked = send('Page.captureScreenshot', {});
      // If the pause wins, there is no `data`. `isText` then returns false, and `until` in
      // `measure` asks for a new picture.
      return (await Promise.race([asked, pause(LONGEST_PICTURE_MS)]))?.data;
    },
    scroll: () => send('Input.dispatchMouseEvent', wheel),
  };
}

async function measure(viewer) {
  const times = [];
  let before;
  for (let round = 0; round < ROUNDS; round++) {
    await viewer.prepare();
    await pause(1000);
    // Taken once, before the first PDF opens. What earlier rounds leave behind therefore counts
    // towards the result.
    before ??= await memoryBelow(viewer.pid);
    const start = performance.now();
    // Not awaited, so that pictures are asked for from the start. The time includes taking and
    // decoding them.
    void viewer.open();
    await until(async () => isText(await viewer.picture()), 60_000);
    times.push(performance.now() - start);
  }
  // Runs after the last round, in the document which that round opened.
  for (let passed = 0; passed < ALL_PAGES; passed += STEP) {
    await viewer.scroll();
    await pause(50);
  }
  await pause(1000);
  return { ms: Math.round(median(times)), memory: Math.round((await memoryBelow(viewer.pid)) - before) };
}

export const run = () =>
  Bench.run(async (bench) => {
    const school = await bench.school({ homeApplication: true });
    const { longPdf, signInAtStart } = await bench.parts(
      `export { longPdf } from './test/support/longPdf'; export { signInAtStart } from './test/support/signIn';`,
    );
    school.answer('/media/handout.pdf', { body: longPdf(PAGES), headers: { 'content-type': 'application/pdf' } });
    const bare = await browser(bench, school);
    const beside = await measure(bare);
    // The bare browser is ended before the client starts, so that the two don't compete for the
    // processor.
    process.kill(bare.pid);
    signInAtStart(school);
    const ours = await measure(await client(bench, school));
    return [
      { name: `the first of ${PAGES} pages`, ours: ours.ms, beside: beside.ms, unit: 'ms' },
      { name: 'memory once all have passed by', ours: ours.memory, beside: beside.memory, unit: 'MB' },
    ];
  });
