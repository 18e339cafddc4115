export { default as CrashRptNode } from './CrashRptNode';
export { default as fileUtils } from './fileUtils';
export { default as lcs } from './lcs';
