import { getSimpleLog, markPerfLog, nodePlayerError, nodePlayerUbs } from '@/common/application/pageReports';
import { UpLoad } from '@/common/monitor';
import { FeLog, IpcLog } from '@/logger';
import { standard } from '../reply';
import type { HandlersV2 } from '../types';

/** Logs and measurements of pages. */
export const monitorHandlers = {
  ...standard({
    EV2logcat: (_room, record) => FeLog.info('fe/logcat', `【logcat action】 ${JSON.stringify(record)}`),
    EV2NodePlayerError: (_room, report) => nodePlayerError(report),
    EV2NodePlayerUbs: (_room, report) => nodePlayerUbs(report),
    EV2GetSimpleLog: async () => ({ data: await getSimpleLog() }),
  }),

  EV2UpLoadPerformanceLog: (_event, _room, record) => IpcLog.info(`[IPC-性能上报]${JSON.stringify(record)}`),
  EV2UpLoadHealthLog(_event, _room, record) {
    IpcLog.info(`[IPC-健康度]${JSON.stringify(record)}`);
    UpLoad.healthLog(record.data);
  },
  EV2MarkPerfLog: (_event, _room, { extMsg = '' }) =>
    markPerfLog(extMsg).catch((error: unknown) => IpcLog.error('EV2MarkPerfLog:', error)),
} satisfies Partial<HandlersV2>;
