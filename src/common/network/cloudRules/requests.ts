import { NET } from '@/apis';
import { runtimeConfig } from '@/config/runtimeConfig';
import { localData } from '@/data/localData';
import { LocalDataKey } from '@/enum/storeKeys';
import { CourseStatus } from '@/enum/net';
import { getSearchParams } from '@/utils/url';
import { print } from '@/utils/print';
import { TEST_DOMAIN } from '../simple/apiInfo';

/** In the test environment, the rules of "www-7.school" are at "tevconf-7.school". */
function serviceHost(appHost: string): string {
  if (!appHost.includes(TEST_DOMAIN)) return NET;
  return appHost.replace(/^(https?:\/\/)[^-/]*/, '$1tevconf').trim();
}

/** Returns the address of the rule service, for the time before class or for an open class. */
export function getRequestURL(type: CourseStatus, appHost = runtimeConfig.appHost): string {
  const path = type === CourseStatus.Front ? 'frontreqctrl' : 'reqctrl';
  return `${serviceHost(appHost)}/tevconf/cloud/${path}?__tips__=${runtimeConfig.tips ?? ''}`;
}

export interface AppInfo {
  uid?: string | number;
  version?: string;
  versionCode?: string | number;
  appId?: string;
}

export const appInfo = (): AppInfo => localData.get<AppInfo>(LocalDataKey.APP_INFO) ?? {};

export interface CourseIds {
  lessonId: string | number;
  courseId: string | number;
}

/**
 * Names the class that is entered: its ids, or the arguments of the page's call, of which the second has the address.
 */
export type CourseOptions = CourseIds | readonly unknown[];

/** Returns the address of the class in a page's argument: plain text, or JSON text of {initUrl} or {enter}. */
function classAddress(argument: unknown): unknown {
  let value: unknown;
  try {
    value = JSON.parse(String(argument));
  } catch (error) {
    print('getCourseRules', (error as Error).message);
    return argument;
  }
  if (typeof value !== 'object' || value === null) return value;
  const { initUrl, enter } = value as { initUrl?: unknown; enter?: unknown };
  return initUrl || enter;
}

/** Returns the ids of the class that is entered, or nothing for a lesson on the disk, which needs no rules. */
export function courseIds(options: CourseOptions): CourseIds | undefined {
  if (!Array.isArray(options)) {
    const { lessonId, courseId } = options as CourseIds;
    return { lessonId, courseId };
  }
  const url = classAddress(options[1]);
  if (typeof url !== 'string' || !url) throw new Error('the class has no address');
  if (!/^https?:\/\//.test(url)) return undefined;
  return { lessonId: getSearchParams(url, 'lessonId'), courseId: getSearchParams(url, 'courseId') };
}
