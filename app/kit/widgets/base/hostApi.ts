// Widgets that a page of the school shows on its own screen ask through that page's request function, which knows the
// paths. There are two ways to call it, with callbacks or for a promise.
import { withNumbers } from '@/enum/answers';
import type { Fields, ServiceAnswer } from './api';

export interface CallbackRequest {
  /** The page's own name for the request, not an address. */
  url: string;
  /** Without it, the request is a GET. */
  type?: 'post';
  data: Fields | Record<string, unknown>;
  success: (answer?: ServiceAnswer<never>) => void;
  error: (reason?: unknown) => void;
}

export interface PromiseRequest {
  method: 'GET';
  url: string;
  params: Fields;
}

export interface HostApi {
  (request: CallbackRequest): unknown;
  (request: PromiseRequest): Promise<{ data: ServiceAnswer<never> }>;
}

export class Refused extends Error {
  constructor(readonly answer: unknown) {
    super('The service has refused');
  }
}

/** Returns the data of a successful answer and throws for any other. A refusal names the answer `asSent`. */
export function granted<Data>(answer?: ServiceAnswer<Data>, asSent: unknown = answer): Data {
  if (!answer || (answer.errNo ?? 0) !== 0) throw new Refused(asSent);
  return answer.data as Data;
}

/** The page's function returns answers as the service has sent them. */
const grantedAsSent = <Data>(answer?: ServiceAnswer<Data>): Data => granted(withNumbers(answer), answer);

export const byCallback = <Data>(
  api: HostApi,
  url: string,
  data: CallbackRequest['data'],
  type?: 'post',
): Promise<Data> =>
  new Promise<ServiceAnswer<Data> | undefined>((success, error) => {
    api({ url, ...(type && { type }), data, success, error });
  }).then(grantedAsSent);

export const byPromise = async <Data>(api: HostApi, url: string, params: Fields): Promise<Data> =>
  grantedAsSent<Data>((await api({ method: 'GET', url, params })).data);
