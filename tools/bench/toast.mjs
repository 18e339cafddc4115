// The time from a room page's call for a toast to the toast's picture, beside a bare new frame with a few words.
import { Bench, until } from './support.mjs';
import { bareFrame, enterRoom, inTurns, PICTURE } from './support/overRoom.mjs';
import { openWindow } from './support/window.mjs';

/** In this time the last toast or frame disappears, and the client makes the frame for the next toast. */
const REST_MS = 1500;

async function measure(bench) {
  const room = await enterRoom(bench, await bench.school());
  const ours = async () => {
    const call = `window.toast = ZI2Dodeve.clientUI.toast({ msg: '网络已恢复', duration: 60000 })`;
    const start = await room.run(`{ const start = Date.now(); ${call}; start }`);
    const view = await until(async () => (await room.views())[0]);
    const picture = await room.client.run(view.pageId, PICTURE);
    await room.run('toast.close()');
    return picture - start;
  };
  const window = await openWindow(bench, '');
  const bare = (round) => bareFrame(window, `https://bare.test/${round}`, { width: 188, height: 80 });

  const [toasts, frames, first] = await inTurns(ours, bare, REST_MS);
  return [
    { name: 'a toast from the call to its picture', ours: toasts, beside: frames, unit: 'ms' },
    { name: 'the first one of a room', ours: first, beside: frames, unit: 'ms' },
  ];
}

export const run = () => Bench.quietly(() => Bench.run(measure));
