import { UpLoad, v2MonitorManage } from '@/common/monitor';
import { FeLog, IpcLog } from '@/logger';
import { standard } from '../reply';
import type { HandlersV2 } from '../types';

/** Logs and measurements of pages. */
export const monitorHandlers = {
  ...standard({
    EV2logcat: (_room, record) => FeLog.info('fe/logcat', `【logcat action】 ${JSON.stringify(record)}`),
    EV2NodePlayerError: (_room, report) => v2MonitorManage.nodePlayerError(report),
    EV2NodePlayerUbs: (_room, report) => v2MonitorManage.nodePlayerUbs(report),
    EV2GetSimpleLog: async () => ({ data: await v2MonitorManage.getSimpleLog() }),
  }),

  EV2UpLoadPerformanceLog: (_event, _room, record) => IpcLog.info(`[IPC-性能上报]${JSON.stringify(record)}`),
  EV2UpLoadHealthLog(_event, _room, record) {
    IpcLog.info(`[IPC-健康度]${JSON.stringify(record)}`);
    void UpLoad.healthLog(record.data);
  },
  EV2MarkPerfLog: async (_event, _room, { extMsg = '' }) => {
    await v2MonitorManage.markPerfLog(extMsg).catch((error: unknown) => IpcLog.error('EV2MarkPerfLog:', error));
  },
} satisfies Partial<HandlersV2>;
