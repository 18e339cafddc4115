import { APPInitLog } from '@/logger';
import { perfManager, type pointName } from './performanceManager';

export { handleMarkPoint, MarkPointManager, registerMarkPoint } from './markPoint';
export { PerformanceManager, perfManager, pointName } from './performanceManager';

export const mark = (point: pointName): void => perfManager.mark(point);

/** Begins to time a phase of the start. The returned function logs how long the phase took. */
export function timePhase(name: string): () => void {
  const began = performance.now();
  return () => APPInitLog.info(`时间统计：${name}`, `${Math.round(performance.now() - began)}ms`);
}
