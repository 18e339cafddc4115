// Compares the client's memory after ten connected classes and after fifty. The first figure includes garbage, which
// varies by some 40 MB. A leak shows in the figures after a garbage collection.
import { Bench, memoryOf, pause } from './support.mjs';
import { burst, startPupil } from './support/lecture.mjs';

const CLASSES = 50;
/** The number of classes after which the client and the browser have warmed up. */
const WARM = 10;

export const run = () =>
  Bench.run(async (bench) => {
    const pupil = await startPupil(bench, await bench.school());
    const memory = [];
    for (let round = 1; round <= CLASSES; round++) {
      const room = await pupil.enter();
      await burst(room, 100);
      await room.leave();
      if (round !== WARM && round !== CLASSES) continue;
      await pause(2000);
      const found = Math.round(await memoryOf(pupil.pid));
      const heap = Number(((await pupil.heap()) / 2 ** 20).toFixed(1));
      // Freed memory goes back to the system a moment later.
      await pause(500);
      memory.push({ found, heap, collected: Math.round(await memoryOf(pupil.pid)) });
    }
    const row = (name, figure) => ({ name, ours: memory[1][figure], beside: memory[0][figure], unit: 'MB' });
    return [
      row(`memory after ${CLASSES} connected classes, beside that after ${WARM}`, 'found'),
      row('the same after a collection in the main process', 'collected'),
      row("of that, the main process's heap and buffers", 'heap'),
    ];
  });
