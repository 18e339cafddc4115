/*
 * Posts each record as the request's data to one address, whose query is built once when the
 * module loads, and turns both refusals and failed requests into log lines.
 */
import { runtimeConfig } from '@/config/runtimeConfig';
import { STATLOG } from '@/apis';
import { HttpLog, redact } from '@/logger';
import { errorJson } from '@/utils/errors';
import { urlLibRequest } from './simple/urlLibRequest';

const QUERY = [
  '_appid=orvo',
  `av=${runtimeConfig.appVersionCode}`,
  'c=winapp',
  'flowPond=',
  'fr=windows',
  'mc=windows',
  'op=wired',
  'plat=orvoEXE',
].join('&');

/** Sends one record to the school's statistics. Whatever happens to it is only logged. */
export async function statlog(params: Readonly<Record<string, unknown>>): Promise<void> {
  try {
    const answer = await urlLibRequest._request(`${STATLOG}?${QUERY}`, { method: 'POST', data: params });
    const detail = `detail: ${JSON.stringify(redact(answer))}`;
    // `_request` resolves for refusals too, so a status of 404 ends in the warning below, while a
    // rejected request goes to the catch.
    if (answer.status < 400) HttpLog.info(`statlog上传成功, ${detail}`);
    else HttpLog.warn(`statlog上传失败, ${detail}`);
  } catch (error) {
    HttpLog.error(`statlog上传失败 ----${errorJson(error)}`);
  }
}
