import { Tracing } from '@/common/monitor/tracing';
import { SystemInfoLog as log } from '@/logger';
import { missingSystemFolders } from './machine';

/** Programs that the client starts on Windows are found through these folders. `tag` names the collector in the log. */
export function checkSystemPath(tag: string, path = process.env.PATH ?? ''): void {
  const missing = missingSystemFolders(path);
  Tracing.setTackingData('windowssyspath', missing.length > 0 ? -1 : 1);
  if (missing.length > 0) log.info(`[${tag}]: windows缺少以下环境变量 ${missing.join(';')}`);
  else log.info(`[${tag}]: windows环境变量正常`);
}
