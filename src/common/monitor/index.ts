export { apmTool } from './apmTool';
export { ContainerFlagId, FlowHookId, v2MonitorManage } from './monitorManage';
export { ProcessInfo, SystemPerformanceService } from './processInfo';
export { Tracing } from './tracing';
export { UpLoad } from './upLoad';
