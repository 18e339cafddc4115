import type { Readable } from 'node:stream';
import { HttpLog } from '@/logger';
import { messageText } from '@/logger/message';
import { errorJson } from '@/utils/errors';
import { SOURCE_KEY, sourceValue } from '../toSchool';
import { type Answer, ask } from './ask';

export interface UrlLibOptions {
  method?: string;
  headers?: Readonly<Record<string, string>>;
  /** Milliseconds for the whole exchange. */
  timeout?: number;
  /** After how many milliseconds without any progress the request fails; never if absent. */
  silence?: number;
  data?: Readonly<Record<string, unknown>>;
  body?: Readable;
  /** "json" or "text"; bytes when absent. */
  dataType?: string;
}

const TIMEOUT = 500_000;

/**
 * Sends plain requests that may take long. Returns the whole answer, whatever its status, and rejects with the error.
 */
export class UrlLibRequest {
  async _request<Data = Buffer>(url: string, options: UrlLibOptions = {}): Promise<Answer<Data>> {
    const headers = { ...options.headers, [SOURCE_KEY]: sourceValue };
    HttpLog.info(`[service/urllib] - 端内添加流量特征 Key - [${url}] - [${SOURCE_KEY} = ${sourceValue}]`);
    const params = messageText([{ ...options, headers }]);
    try {
      const answer = (await ask(url, { timeout: TIMEOUT, ...options, headers })) as Answer<Data>;
      const detail = messageText([answer]);
      const [level, outcome] = answer.status < 400 ? (['info', 'success'] as const) : (['warn', 'refusal'] as const);
      HttpLog[level](`urlLib request ${outcome} url:${url}, params:${params}, ${outcome} detail: ${detail}`);
      return answer;
    } catch (error) {
      HttpLog.info(`urlLib request error url:${url}, params:${params}, error detail: ${errorJson(error)}`);
      throw error;
    }
  }
}

export const urlLibRequest = new UrlLibRequest();
