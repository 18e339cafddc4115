import { APPInitLog } from '@/logger';
import { perfManager } from './performanceManager';
import type { pointName } from './pointName';

export { handleMarkPoint, MarkPointManager, registerMarkPoint } from './markPoint';
export { PerformanceManager, perfManager } from './performanceManager';
export { pointName } from './pointName';

export const mark = (point: pointName): void => perfManager.mark(point);

/** Times a phase of the start for the log, until the answer is called. */
export function timePhase(name: string): () => void {
  const began = performance.now();
  return () => APPInitLog.info(`时间统计：${name}`, `${Math.round(performance.now() - began)}ms`);
}
