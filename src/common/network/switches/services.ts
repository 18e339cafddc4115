import type FormData from 'form-data';
import { isDev } from '@/config/devMode';
import { runtimeConfig } from '@/config/runtimeConfig';
import { SARROW, SARROW_TEST } from '@/apis';
import { withNumbers } from '@/enum/answers';
import { APM } from '@/logger';
import { request } from '../request/request';

const TIMEOUT = 10_000;
/** Without a limit, an answer without an end would fill the memory. */
const MOST_BYTES = 10 * 1024 * 1024;

export interface Switch {
  match?: unknown;
  val?: unknown;
}

/** An answer of the switch service, with one entry for each switch that was asked for. */
export interface PellamReply {
  data?: Record<string, Switch | undefined> | null;
}

/** An answer of the object service. The value is JSON text. */
export interface SarrowReply {
  errNo?: number;
  data?: { val?: unknown } | null;
}

async function postForm<Reply>(name: string, url: string, form: FormData): Promise<Reply | null> {
  const limits = { timeout: TIMEOUT, size: MOST_BYTES };
  const options = { method: 'POST', headers: form.getHeaders(), body: form.getBuffer(), ...limits };
  try {
    return withNumbers(await (await request(url, options)).json<Reply>());
  } catch (error) {
    APM.error(`[${name}][策略开关]请求错误, `, error);
    return null;
  }
}

/** Asks the switch service. Returns null if it does not answer. */
export const basePellamRequest = (form: FormData): Promise<PellamReply | null> =>
  postForm('basePellamRequest', `${runtimeConfig.appHost}/pellamui/switch/match`, form);

/** Asks the object service. Returns null if it does not answer. */
export const baseSarrowRequest = (form: FormData): Promise<SarrowReply | null> =>
  postForm('baseSarrowRequest', isDev ? SARROW_TEST : SARROW, form);
