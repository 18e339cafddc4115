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
/**
 * The type shares its name with the object, so one import serves for both. It is derived from the
 * object's values, so a point added there is accepted here without a second edit.
 */
export type pointName = (typeof pointName)[keyof typeof pointName];
