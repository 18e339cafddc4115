export type { AppInfoRecord, SysInfoRecord } from './record';
export { SYSInfo, systemInfoV2 } from './sysInfo';
