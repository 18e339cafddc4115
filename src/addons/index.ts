export { default as CrashRptNode } from './CrashRptNode';
export { default as fileUtils } from './fileUtils';
export { default as lcs } from './lcs';
export { soundDeviceIds } from './natives/defaultDevices';
export { freeMegabytes } from './natives/disk';
