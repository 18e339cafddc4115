// Tells a start that only carries on the last run from one with which somebody begins.
import { localData } from '@/data/localData';
import { LocalDataKey } from '@/enum/storeKeys';

/** Installers take minutes. After a longer time, another child may sit at the computer. */
const WITHIN_MS = 10 * 60_000;

/** Call this before the client ends without being asked to by the person, who will then use it again at once. */
export const willStartAgain = (): void => void localData.set(LocalDataKey.STARTS_AGAIN, Date.now());

/** Returns whether this run carries on the last one. Later starts do not, so only the first call can return true. */
export function hasStartedAgain(): boolean {
  const endedAt = localData.get<number>(LocalDataKey.STARTS_AGAIN);
  if (typeof endedAt !== 'number') return false;
  localData.del(LocalDataKey.STARTS_AGAIN);
  return Math.abs(Date.now() - endedAt) < WITHIN_MS;
}
