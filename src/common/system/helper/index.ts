export { tryExec, tryExecFile, trySpawn, type ChildAnswer } from './childProcess';
export type { PingRecord } from './probes';
export { SystemHelper, systemHelper, type ProcessSample, type ProcessStatus } from './systemHelper';
