import { APPInitLog } from '@/logger';

/** Points that the start passes, in their order. */
export const pointName = {
  appStart: 'appStart',
  importEnd: 'importEnd',
  initHookAndStage: 'initHookAndStage',
  appSetupStart: 'appSetupStart',
  dataBootstrapEnd: 'dataBootstrapEnd',
  electronBootstrapEnd: 'electronBootstrapEnd',
  initAppManagerEnd: 'initAppManagerEnd',
  appReady: 'appReady',
  loadLanuch: 'loadLanuch',
  timeBootstrap: 'timeBootstrap',
  sysv2Init: 'sysv2Init',
  baseCheckWork: 'baseCheckWork',
  initCourseRules: 'initCourseRules',
  beforeClassStart: 'beforeClassStart',
  beforeClassCreated: 'beforeClassCreated',
  beforeClassDomReady: 'beforeClassDomReady',
  showBeforeClass: 'showBeforeClass',
} as const;
export type pointName = (typeof pointName)[keyof typeof pointName];

/** Times a phase of the start for the log, until the answer is called. */
export function timePhase(name: string): () => void {
  const began = performance.now();
  return () => APPInitLog.info(`时间统计：${name}`, `${Math.round(performance.now() - began)}ms`);
}

/** Notes the time on the process's own timeline, where whoever wants to know finds it. */
export const mark = (point: pointName): void => void performance.mark(point);
