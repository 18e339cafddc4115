// The time from the facade's call for an overlay to the overlay's picture, beside a bare new frame with the same page.
// Also the memory and the views that are left after many overlays.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { lookup } from 'mime-types';
import { classPageScript } from '../../test/support/classPageScript.mjs';
import { root } from '../setup.mjs';
import { Bench, memoryOf, pause, until } from './support.mjs';
import { bareFrame, enterRoom, inTurns, PICTURE } from './support/overRoom.mjs';
import { openWindow } from './support/window.mjs';

const REST_MS = 300;
const OVERLAYS = 200;
const WARM = 40;
const AT_ONCE = 10;
const PAGE_FOLDER = join(root, 'dist/client/static/common_resource/common_ui');

/** Only the client's views can load local pages, so the bare frame gets the same files under another host's name. */
const pageFile = ({ host, pathname }) =>
  host === 'bare.test' && {
    headers: { 'content-type': lookup(pathname) },
    body: readFileSync(join(PAGE_FOLDER, pathname)),
  };

async function measure(bench) {
  const school = await bench.school();
  school.answer('/kit.js', await classPageScript());
  const room = await enterRoom(bench, school, '<script src="/kit.js"></script>');
  await until(() => room.run('Boolean(window.kit)'));

  /** Opens so many overlays at once, waits for their pictures and closes them. Returns the time of the first. */
  const show = async (count, call) => {
    const start = await room.run(`{ const start = Date.now(); for (let n = 0; n < ${count}; n++) ${call}; start }`);
    const views = await until(() => room.views().then((all) => all.length === count && all));
    const [picture] = await Promise.all(views.map(({ pageId }) => room.client.run(pageId, PICTURE)));
    await room.run('kit.facade.commonUIHub.destroyAllUI()');
    await until(async () => (await room.views()).length === 0);
    return picture - start;
  };

  const window = await openWindow(bench, '', pageFile);
  const [width, height] = await room.run('[innerWidth, innerHeight]');
  const script = `UIInject('help', 'HelpCenter', {})`;
  const bare = (round) => bareFrame(window, `https://bare.test/common-ui.html?${round}`, { width, height, script });
  const [ours, beside] = await inTurns(() => show(1, 'kit.facade.helpCenter()'), bare, REST_MS);

  const memory = [];
  for (let shown = AT_ONCE; shown <= OVERLAYS; shown += AT_ONCE) {
    await show(AT_ONCE, `kit.facade.dialog({ useZI2Dodeve: false, name: 'dialog_' + n, msg: '下课了' })`);
    if (shown !== WARM && shown !== OVERLAYS) continue;
    await pause(2000);
    memory.push(Math.round(await memoryOf(room.client.child.pid)));
  }
  const left = await room.run('ZI2Dodeve.bvManager.getBrowserViews().then(({ data }) => data.size)');
  return [
    { name: 'the help centre from the call to its picture', ours, beside, unit: 'ms', aim: 1.2 },
    {
      name: `memory after ${OVERLAYS} overlays, beside that after ${WARM}`,
      ours: memory[1],
      beside: memory[0],
      unit: 'MB',
    },
    { name: 'left after them', ours: left, unit: 'views' },
  ];
}

export const run = () => Bench.quietly(() => Bench.run(measure));
