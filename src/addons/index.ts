export { default as fileUtils } from './fileUtils';
export { default as lcs } from './lcs';
export { crashRptNode as CrashRptNode } from './natives';
