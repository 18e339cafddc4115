// Requests to the school that has served the page. In a page from disk they fail at once.
import { withNumbers } from '@/enum/answers';
import { LOCAL_ORIGIN } from '@/hybrid/sharedIPC/localAddress';
import { getUrlParam } from '@kit/query';
import { define } from './registry';

/** All values except undefined and null are sent in the query, even for a POST. */
export type Fields = Record<string, string | number | boolean | null | undefined>;

export interface RequestOptions<Key extends string> {
  method: 'get' | 'post';
  url: Key;
  params?: Fields;
  data?: BodyInit;
}

/** The form of every service's answer; `errNo` is 0 on success. */
export interface ServiceAnswer<Data> {
  errNo?: number;
  errstr?: string;
  data?: Data;
}

/** Fields that say which client and pupil ask. The caller's own fields override them. */
export const clientFields = (): Fields => ({
  os: 'stuwin',
  vc: localStorage.getItem('vsCode'),
  vcname: localStorage.getItem('versionName'),
  __tips__: getUrlParam('__tips__') === null ? undefined : 1,
});

/**
 * A request function over a table of paths, to the page's own host. Its promise fails with the network, the status or
 * the time-out; an `errNo` is the caller's matter.
 */
export function requester<Key extends string>(
  paths: Readonly<Record<Key, string>>,
  defaults: () => Fields,
  timeoutMs?: number,
) {
  return async <Data = unknown>(options: RequestOptions<Key>): Promise<{ data: ServiceAnswer<Data> }> => {
    if (location.origin === LOCAL_ORIGIN) throw new Error('no school has served this page');
    const { method, url, params, data } = options;
    const fields = Object.entries({ ...defaults(), ...params }).filter(([, value]) => value != null);
    const query = new URLSearchParams(fields.map(([name, value]) => [name, String(value)]));
    const response = await fetch(`//${location.host}${paths[url]}?${query}`, {
      method: method.toUpperCase(),
      body: data,
      credentials: 'include',
      signal: timeoutMs === undefined ? undefined : AbortSignal.timeout(timeoutMs),
    });
    if (!response.ok) throw new Error(`${paths[url]} answered ${response.status}`);
    return { data: withNumbers((await response.json()) as ServiceAnswer<Data> | null) ?? {} };
  };
}

export const atLoad = clientFields();

export const paths = {
  videoPlayTime: '/course/student/videoplayrecord',
  msgList: '/chat/ajax/videomessage',
  exerciseList: '/course/lesson/videomap',
  videoSignLesson: '/course/lesson/videosignlesson',
  deleteVideoSign: '/course/lesson/deletevideosign',
  addVideoSign: '/course/lesson/addvideosign',
  videoSignStatus: '/elearning/lesson/videosignstatus',
  restartList: '/course/api/getplaybackinfo',
  getCurrentTimestamp: '/elearning/ajax/getcurrenttimestamp',
  addcollect: '/elearning/student/addcollect',
  updateUrl: '/noctil/publish/checkappupdate',
  updateReport: '/noctil/publish/updatereport',
};

/** The requests of all widgets. They describe the client as it was when the page was loaded. */
export const api = requester(paths, () => atLoad);

define('win-common:widget/common/api/api', () => api);
