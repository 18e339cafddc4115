// The request layer: `$api.<name>(params)` for every service of the table.
/* eslint-disable @typescript-eslint/only-throw-error -- callers get the service's answer */
import axios, { type AxiosRequestConfig, type AxiosResponse } from 'axios';
import { isNil, omitBy } from 'lodash-es';
import { withNumbers } from '@/enum/answers';
import { getUrlParam } from '@kit/query';
import { eventBus } from '../eventBus';
import { pageStorage } from '../storage';
import { appId, homeAppStore } from '../store';
import { $toast } from '../widgets/toast';
import { learnSchoolTime, schoolTime } from './schoolTime';
import { failureText, fixedOsApis, type Group, LOGIN_EXPIRED, type ServiceName, services } from './services';

/** The shared HTTP client, for requests without common parameters and answers without an envelope. */
export const http = axios;
http.defaults.timeout = 10_000;
http.defaults.withCredentials = true;

/** Sent with every request. The services expect the values from the page's load, before the client has reported any. */
export const commonParams = {
  os: homeAppStore.getters.osType || 'stuwin',
  deviceType: 'pc',
  appId: appId(),
  vc: homeAppStore.getters.versionCode,
  vcname: pageStorage.get('versionName') ?? '',
  __tips__: getUrlParam('__tips__') || null,
  __tipsno__: getUrlParam('__tipsno__') || null,
};

export interface Envelope {
  errNo?: number;
  errstr?: string;
  data?: unknown;
}

export interface CallOptions {
  errorToast?: boolean;
  /** Cancels an earlier request that is equal, or if `includeParams` is false, any earlier request to this service. */
  cancelConfig?: { includeParams?: boolean };
  /** Only for forms: these headers replace the content type. */
  headers?: Record<string, string>;
}

const requestOf: Record<Group, (fields: object, options: CallOptions) => AxiosRequestConfig> = {
  get: (params) => ({ method: 'get', params }),
  post: (fields, { headers = { 'Content-Type': 'application/x-www-form-urlencoded' } }) => ({
    method: 'post',
    // Encoded like a query, whatever content type the caller sets.
    data: http.getUri({ url: '', params: fields }).slice(1),
    headers,
  }),
  file: (data) => ({ method: 'post', data, headers: { 'Content-Type': 'multipart/form-data' } }),
};

const pendingRequests = new Map<string, AbortController>();

async function inPlaceOfEarlier(request: AxiosRequestConfig, includeParams = true): Promise<AxiosResponse<unknown>> {
  const fields = includeParams ? [JSON.stringify(request.params), JSON.stringify(request.data)] : [];
  const key = [request.method, request.url, ...fields].join('&');
  const own = new AbortController();
  pendingRequests.get(key)?.abort(key);
  pendingRequests.set(key, own);
  try {
    return await http.request({ ...request, signal: own.signal });
  } finally {
    if (pendingRequests.get(key) === own) pendingRequests.delete(key);
  }
}

/** Sends the request as it is, and returns the content of the answer's envelope. */
export async function send(request: AxiosRequestConfig, { errorToast, cancelConfig }: CallOptions): Promise<unknown> {
  const tell = (msg: string): void => void (errorToast && $toast({ msg }));
  const askedAt = performance.now();
  const schoolTimeBefore = schoolTime();
  const sent = cancelConfig ? inPlaceOfEarlier(request, cancelConfig.includeParams) : http.request<unknown>(request);
  const {
    status,
    headers,
    data: given,
  } = await sent.catch((error: unknown) => {
    if (axios.isCancel(error) || !axios.isAxiosError(error)) throw error;
    tell(failureText(error.response?.status));
    throw error.response;
  });
  learnSchoolTime(headers.date, schoolTimeBefore);
  const body = withNumbers(given);
  // A body that is not JSON is a string here, and has no `errNo`.
  const { errNo = NaN, errstr, data } = (body ?? {}) as Envelope;
  if (status !== 200) tell(`网络不好，请重试（状态码：${status}）`);
  else if (errNo === 0) return data || body;
  else if (LOGIN_EXPIRED.includes(errNo)) eventBus.$emit('loginExpired', askedAt);
  else tell(errstr || '出问题了~请检查响应信息');
  throw body;
}

/**
 * Resolves with the answer's `data`, or with the whole envelope if that is empty. Rejects with the envelope or the HTTP
 * response, or with undefined if there was no response. Nothing checks that the answer really is of type `Data`.
 */
type Call = <Data = unknown>(params?: object, options?: CallOptions) => Promise<Data>;

function call(group: Group, name: ServiceName, url: string): Call {
  const os = fixedOsApis.includes(name) ? 'stuwin' : commonParams.os;
  return (params = {}, options = {}) => {
    const fields = omitBy({ ...commonParams, os, ...params }, isNil);
    return send({ url, ...requestOf[group](fields, options) }, options) as never;
  };
}

export const $api = Object.fromEntries(
  Object.entries(services).flatMap(([group, paths]) =>
    Object.entries<string>(paths).map(([name, path]) => [name, call(group as Group, name as ServiceName, path)]),
  ),
) as Record<ServiceName, Call>;
