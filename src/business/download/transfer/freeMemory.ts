import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { once } from 'lodash-es';

/** Bytes of bodies. Freed more often, they would cost more time; more seldom, the engine would clean the whole heap. */
const ENOUGH = 4 * 1024 ** 2;

type Collect = (options: { type: 'minor' }) => void;

const collector = once((): Collect => {
  setFlagsFromString('--expose-gc');
  return runInNewContext('gc') as Collect;
});

let received = 0;

/**
 * Each piece of a body lies in memory of its own. Left alone, the engine frees that by cleaning its whole heap, a dozen
 * times for 100 MB, and the calls of pages wait meanwhile. The youngest objects are cleaned in a quarter of the time.
 */
export function freeMemoryOf(bytes: number): void {
  received += bytes;
  if (received < ENOUGH) return;
  received = 0;
  collector()({ type: 'minor' });
}
