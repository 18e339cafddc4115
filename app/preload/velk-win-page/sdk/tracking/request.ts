// Makes all requests to the SDK's servers, without credentials.
import { isRecord, parsed } from './types';

export interface RequestOptions {
  url: string;
  method?: string;
  baseUrl?: string;
  data?: unknown;
  headers?: Record<string, string | undefined>;
}

type Continuation = (body: unknown, request: XMLHttpRequest) => void;

/** Not a promise: `then`, `catch` and `always` keep one function each, and a later call replaces it. */
export type RequestHandle = Record<'then' | 'catch' | 'always', (next: Continuation) => RequestHandle> & {
  abort(): void;
};

const formPairs = (value: unknown, name?: string): string[] =>
  isRecord(value)
    ? Object.entries(value).flatMap(([key, one]) => formPairs(one, name ? `${name}[${key}]` : key))
    : value === undefined || value === null
      ? []
      : [`${encodeURIComponent(name ?? '')}=${encodeURIComponent(value as string)}`];

export function request({ url, method = 'get', baseUrl = '', data, headers = {} }: RequestOptions): RequestHandle {
  let address = baseUrl + url;
  if (method.toLowerCase() === 'get' && data)
    address += `${address.includes('?') ? '&' : '?'}${isRecord(data) ? formPairs(data).join('&') : (data as string)}`;
  const namesType = Object.keys(headers).some((name) => name.toLowerCase() === 'content-type');
  const type = isRecord(data) ? 'application/json' : 'application/x-www-form-urlencoded';

  const sent = new XMLHttpRequest();
  const next: Partial<Record<'then' | 'catch' | 'always', Continuation>> = {};
  sent.onload = sent.onerror = () => {
    const body = parsed(sent.responseText) ?? sent.responseText;
    next.always?.(body, sent);
    (sent.status >= 200 && sent.status < 300 ? next.then : next.catch)?.(body, sent);
  };
  sent.open(method, address);
  for (const [name, value] of Object.entries(namesType ? headers : { ...headers, 'Content-Type': type }))
    if (value) sent.setRequestHeader(name, value);
  sent.send(isRecord(data) ? JSON.stringify(data) : (data as string | undefined));

  const setter = (name: keyof typeof next) => (continuation: Continuation) => {
    next[name] = continuation;
    return handle;
  };
  const handle: RequestHandle = {
    then: setter('then'),
    catch: setter('catch'),
    always: setter('always'),
    abort: () => sent.abort(),
  };
  return handle;
}

/** Returns the body of the answer, and throws unless the request succeeds. */
export const ask = (options: RequestOptions): Promise<unknown> =>
  new Promise((done, fail) => {
    request(options)
      .then(done)
      .catch((_body, { status }) => fail(new Error(`${options.url} answered ${status}`)));
  });
