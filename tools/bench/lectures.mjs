// What fifty connected classes leave behind in the client's memory.
import { Bench, memoryOf, pause } from './support.mjs';
import { burst, startPupil } from './support/lecture.mjs';

const CLASSES = 50;
/** Before that the client and the browser still warm up. */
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
      memory.push(Math.round(await memoryOf(pupil.pid)));
    }
    const name = `memory after ${CLASSES} connected classes, beside that after ${WARM}`;
    return [{ name, ours: memory[1], beside: memory[0], unit: 'MB' }];
  });
