export { apmTool } from './apmTool';
export { latestRecords, type MonitorRecord } from './records';
export { Tracing } from './tracing';
export { UpLoad, type Detection } from './upLoad';
