import { loggerHelper } from '@/service/logUpload';
import { urlLibRequest } from './simple/urlLibRequest';

/** Hands the clients to those parts that cannot import them. Start-up calls it before the log files are looked after. */
export function connectNetwork(): void {
  loggerHelper.urlLibRequestInstance = urlLibRequest;
}
