import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { once } from 'lodash-es';

/**
 * Memory is freed after this many received bytes. More often would take more time in all. Less often, and the engine
 * would clean its whole heap first.
 */
const ENOUGH = 4 * 1024 ** 2;

type Collect = (options: { type: 'minor' }) => void;

const collector = once((): Collect => {
  setFlagsFromString('--expose-gc');
  return runInNewContext('gc') as Collect;
});

let received = 0;

/**
 * Frees the memory of received bodies in small steps. Without this, the engine would clean its whole heap a dozen times
 * for 100 MB, and the calls of pages would wait each time. To clean only the youngest objects is four times as fast.
 */
export function freeMemoryOf(bytes: number): void {
  received += bytes;
  if (received < ENOUGH) return;
  received = 0;
  collector()({ type: 'minor' });
}
