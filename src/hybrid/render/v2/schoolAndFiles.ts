import type { AnswerV2 } from '../../sharedIPC/v2/requests';
import { write } from '../pageConsole';
import type { Requests } from './requests';

type CoreAnswer = AnswerV2<'EV2CoreHttpRequest'>;

/** Requests to the school, files, and the log. */
export const createHttp = ({ ask }: Requests) => ({
  /** The log of the pages names the address alone: parameters and answers may hold secrets. */
  httpRequst: async (options: { url: string; params?: unknown }): Promise<AnswerV2<'EV2HttpRequest'>['data']> => {
    try {
      const { data } = await ask('EV2HttpRequest', options);
      write(`httpRequst代理请求-url:${options.url.split('?')[0]}`);
      return data;
    } catch (error) {
      write('httpRequst代理请求失败', error);
      return undefined;
    }
  },

  core_httpRequest: async (options: object, callback?: (result: CoreAnswer) => void): Promise<CoreAnswer> => {
    const result: CoreAnswer = await ask('EV2CoreHttpRequest', options).then(
      (answer) => ({ errorTips: '', data: null, ...(answer as Partial<CoreAnswer>) }) as CoreAnswer,
      (error: Error) => ({ errorTips: error.message, data: null, errCode: -1 }),
    );
    callback?.(result);
    return result;
  },

  fileReader: async (filePath: string, options?: object, callback?: (data: unknown) => void): Promise<unknown> => {
    try {
      const { errNo, errMsg, data } = await ask('EV2FileReader', {
        filePath,
        opts: options ?? {},
      });
      if (errNo === 1) write('fileReader:  ', errMsg);
      if (!callback) return data;
      callback(data);
      return undefined;
    } catch (error) {
      write('fileReader', error);
      return '';
    }
  },

  /** Whoever reads the log learns what there is; the page does not. */
  AssetsCheck: async (config: { path: string }): Promise<true> => {
    try {
      const { path } = config;
      const [{ children }] = await ask('AssetsCheck', path);
      write(`【logcat action】 AssetsCheck: path=${path} \n`, JSON.stringify(children));
    } catch (error) {
      write('【logcat action】 assertCheck', error);
    }
    return true;
  },

  logcat: (options: unknown): void => {
    try {
      write(`【logcat action】 ${JSON.stringify(options)}`);
    } catch (error) {
      write('【logcat action】失败', error);
    }
  },
});
