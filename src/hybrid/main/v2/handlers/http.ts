import { requestFactory } from '@/common/network/simple/requestFactory';
import { urlLibRequest } from '@/common/network/simple/urlLibRequest';
import { addressFor, loginCookieFor } from '@/common/network/toSchool';
import { PAGE_SILENCE } from '@/common/network/simple/ask';
import { studentAppConfig } from '@/config/studentAppConfig';
import { IpcLog } from '@/logger';
import { standard } from '../reply';
import type { HandlersV2 } from '../types';

interface CoreRequest {
  url: string;
  type?: string;
  params?: unknown;
  headers?: Record<string, string> | null;
}

/** Returns an address on the school's main host. A page's path must not lead to another host. */
export function onAppHost(path: string, appHost = studentAppConfig._get('appHost')): string {
  const { origin, href } = new URL((path.startsWith('/') ? appHost.replace(/\/$/, '') : appHost) + path);
  if (origin !== new URL(appHost).origin) throw new Error(`not an address of the school: ${path}`);
  return href;
}

/** Requests to the school, with the pupil's login, for pages that cannot make them themselves. */
export const httpHandlers = {
  ...standard({
    async EV2HttpRequest(_room, { url, params }) {
      try {
        const fields = (typeof params === 'string' ? JSON.parse(params) : params) as
          Record<string, unknown> | undefined;
        const answer = await requestFactory.post<{ errNo?: unknown } | null>(onAppHost(url), fields);
        IpcLog.info('EV2HttpRequest', url, fields, answer);
        return { data: { errorTips: '', errNo: answer?.errNo, data: answer } };
      } catch (errMsg) {
        IpcLog.error('EV2HttpRequest', url, errMsg);
        return { errNo: 1, errMsg, data: { errorTips: '' } };
      }
    },
  }),

  async EV2CoreHttpRequest(_event, _room, request) {
    try {
      const { url, type, params, headers } = request as CoreRequest;
      if (!type) throw new Error('a request without a type');
      const address = addressFor(onAppHost(url));
      const cookie = await loginCookieFor(new URL(address));
      const given = Object.entries(headers ?? {}).filter(([name]) => !/^(content-type|cookie)$/i.test(name));
      const { data } = await urlLibRequest._request<unknown>(address, {
        method: type.toUpperCase(),
        headers: { ...Object.fromEntries(given), ...(cookie && { cookie }) },
        data: params as Record<string, unknown> | undefined,
        dataType: 'json',
        silence: PAGE_SILENCE,
      });
      return { errorTips: '', errCode: 0, data };
    } catch (error) {
      return { errorTips: (error as Error).message, errCode: -1, data: '' };
    }
  },
} satisfies Partial<HandlersV2>;
