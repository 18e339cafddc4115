import { LogLogger } from '@/logger';
import setUpLogging from '@/logger/setup';
import { loggerHelper } from '@/service/logUpload';

/** Opens the logs of this run and looks after those of earlier ones. */
export default async function initAllLogger(): Promise<void> {
  // This must come before the files of this run are made: now the folder holds only files of earlier runs.
  loggerHelper._removeLogFileList();
  setUpLogging();
  LogLogger.info('开始日志系统注册');
  try {
    await loggerHelper._bootstrap();
    LogLogger.info('日志系统注册结束');
  } catch (error) {
    LogLogger.error('文件初始化失败', error);
  }
}
