import { redact } from '@/logger';
import { LogFile } from '@/logger/logFile';
import { logBasePath } from '@/logger/paths';
import { logDateFormat } from '@/utils/date';
import { readRequest } from './requests';

/** What pupils do in lessons, a line of JSON for each record. */
const file = new LogFile(`${logBasePath}${logDateFormat()}learning.log`);

/** Pages expect no answer. */
export function log(data: unknown): void {
  const { method, parameters } = readRequest(data);
  if (method === 'setUid' || method === 'log') file.append(`${JSON.stringify(redact({ method, parameters }))}\n`);
}
