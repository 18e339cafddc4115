// HTTP requests. The app makes them if it can, otherwise the page does.
import type { Calls } from './calls';
import { shared, type Surroundings, tell } from './surroundings';
import type { ActionPromise, Callback, HttpClient, Params, RequestRecord } from './types';
import { canUse } from './versions';

/** Picks what the caller gets from a response. */
type Shape = (response: Awaited<ReturnType<HttpClient>>) => unknown;

const now = (): number => Math.floor(performance.timeOrigin + performance.now()) || Date.now();

function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/** Reports a request to the debugging panels, which cannot see requests that the app makes. */
function record({ debug }: Surroundings, request: RequestRecord, call: ActionPromise): void {
  const { krvNativeProxyNetwork: panel, __nativeProxyRequests__: requests } = shared;
  const { type = '', url = '', headers: header, params: postData } = request;
  const method = type.toLowerCase();
  const startTime = now();
  const id = panel?.getUniqueID();
  panel?.updateRequest(id, { readyState: 1, responseType: 'json', startTime, status: 0 });
  const timeline = { feBeforeActionInvoke: startTime };
  if (requests && call._action_callback_key) {
    debug(`set request ${call._action_callback_key} in preProxy`);
    requests[call._action_callback_key] = { id: String(startTime), timeline, url: type && url, method, status: 0 };
  }

  function end(response: Params): void {
    const endTime = now();
    const [address, ...query] = url.split('?');
    const pairs = query.length > 0 ? query.join('?').split('&') : [];
    const getData = Object.fromEntries(
      pairs.map((pair) => pair.split('=')).map(([key, value = '']) => [key, decoded(value)]),
    );
    const asked = { url: address, header, getData, postData };
    const times = { startTime, endTime, costTime: endTime - startTime };
    const answered = { readyState: 4, response, responseType: 'json', status: 200 };
    panel?.updateRequest(id, { ...asked, ...times, ...answered, method: `P:${type.toUpperCase()}` });
    const key = response.__callbackKey__ as string | undefined;
    if (!requests || !key) return;
    debug('win.__nativeProxyRequests__ true', "set request in afterProxy, and delete preProxy's insertion");
    const status = response.errorTips || response.errCode !== undefined ? 600 : 200;
    requests[key] = { id: key, timeline: { ...timeline, feAfterActionCallback: endTime }, method, status, ...asked };
  }
  call.then(end, end);
}

export function createRequests(here: Surroundings, { hostAction }: Calls, http: HttpClient) {
  const { isOlder, isInApp } = here;
  const whole = (request: RequestRecord): RequestRecord =>
    isOlder ? { type: 'post', url: '', params: {}, ...request } : request;

  function core_request(given: RequestRecord, callback?: Callback): ActionPromise {
    const request = { ...whole(given) };
    if (request.headers) request.headers = { 'User-Agent': navigator.userAgent, ...request.headers };
    const call = hostAction('core_httpRequest', request, callback);
    if (!isOlder) record(here, request, call);
    return call;
  }

  async function byPage(shape: Shape, given: RequestRecord, callback?: Callback): Promise<unknown> {
    const { type: method, url, headers, params: data, baseUrl: baseURL } = whole(given);
    const ofCurrent = !isOlder && { withCredentials: true, baseURL };
    const result = shape(await http({ method, url, headers, data, ...ofCurrent }));
    tell(callback, result);
    return result;
  }

  const requester = (shape: Shape) => (given: RequestRecord, callback?: Callback) =>
    isInApp && (isOlder || canUse(here, 'request')) ? core_request(given, callback) : byPage(shape, given, callback);

  return {
    core_request,
    request: requester((response) => ({ env: 'web', errorTips: '', ...response })),
    pureRequest: requester(({ data }) => data),
  };
}
