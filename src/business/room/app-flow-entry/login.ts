import { PASSPORT } from '@/apis';
import { homeStorage } from '@/business/BaseLaunchService/homeStorage';
import { AppUpgrade } from '@/business/upgrade/AppUpgrade';
import { hasStartedAgain } from '@/common/application/startsAgain';
import { apmTool } from '@/common/monitor';
import { ApmSwitchMatch } from '@/common/network/switches/apmSwitchMatch';
import { doubleCloud } from '@/common/network/cloudRules/store';
import { urlLibRequest } from '@/common/network/simple/urlLibRequest';
import { LOGIN_COOKIE } from '@/common/network/transport/login';
import { studentAppConfig } from '@/config/studentAppConfig';
import { appState } from '@/data/appState';
import { localData } from '@/data/localData';
import { memoryData } from '@/data/memoryData';
import { LocalDataKey, MemoryKey } from '@/enum/storeKeys';
import { createPPAPIJson } from '@/host/helper';
import { sessionHandle } from '@/host/sessionHandle';
import type { HostPage } from '@/shell';
import globalEventHub, { IAppGlobalEventEnum } from '@/lifecycle/AppEvent';
import { APPInitLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { isMac } from '@/utils/platform';

export interface LoginRequest {
  /** The page in which the pupil has signed in. */
  page: HostPage;
  /** Sends facts about the machine to this page. */
  reply: (record: Record<string, unknown>) => void;
}

/** The pupil's phone number and id, and the login cookie if the page knows it. */
export type LoginArguments = readonly [tel: string, uid: string | number, cookie?: string];

/** Notes who has signed in. The client still knows the pupil after its next start. */
export async function handleLogin(
  { page, reply }: LoginRequest,
  [tel, uid, cookie = '']: LoginArguments,
): Promise<void> {
  localData.set(LocalDataKey.APP_INFO, { ...localData.get<object>(LocalDataKey.APP_INFO), uid, tel });
  localData.del(LocalDataKey.HAS_SIGNED_OUT);
  appState._setUserState({ uid, tel });
  globalEventHub.emit(IAppGlobalEventEnum.APP_USER_LOGGED_IN, { uid });
  memoryData.set(MemoryKey.Tel, tel);
  memoryData.set(MemoryKey.UID, uid);
  studentAppConfig._setUid(uid);
  apmTool._updateCommonArgs({ uid });
  memoryData.set(MemoryKey.APP_INFO, { ...memoryData.get(MemoryKey.APP_INFO), uid, tel });
  if (studentAppConfig._config) createPPAPIJson(studentAppConfig._config);
  reply(memoryData.get(MemoryKey.KRV_SYS_INFO) ?? {});
  void homeStorage.save(page);

  await sessionHandle.handleLogined(cookie);
  await doubleCloud.updateBeforeClassRules();
  await AppUpgrade.init();
  await ApmSwitchMatch.init();
}

/** Deletes the login everywhere, but keeps the id of the last pupil. Returns the values that the login had. */
async function endLogin(): Promise<string[]> {
  const logins = await sessionHandle.logOut();
  await homeStorage.forget(logins);
  return logins;
}

export async function handleLogout(): Promise<void> {
  // The browser notes a sign-out up to a minute late, and may end before. So each start until the next sign-in signs out
  // again.
  localData.set(LocalDataKey.HAS_SIGNED_OUT, true);
  await endLogin();
}

/** Ends a login at the school, as a page does when the pupil signs out there. */
async function endAtSchool(login: string): Promise<void> {
  const headers = { cookie: `${LOGIN_COOKIE}=${login}`, referer: studentAppConfig._get('appHost') };
  const data = { os: isMac ? 'macos' : 'stuwin', appId: studentAppConfig._get('appId') };
  await urlLibRequest._request(`${PASSPORT}/session/pc/logout?ajax`, {
    method: 'POST',
    headers,
    data,
    timeout: 20_000,
  });
}

/**
 * Call this before the first page loads. Signs the pupil in as in the last run. On shared computers, pupils can choose
 * at the sign-in that the next start signs them out. It does not, if the client had to end by itself.
 */
export async function beginSession(): Promise<void> {
  const isOver = !hasStartedAgain() && !(await homeStorage.staysSignedIn());
  const isToEnd = isOver || localData.get(LocalDataKey.HAS_SIGNED_OUT) === true;
  if (isToEnd) await homeStorage.beginSignedOut();
  void sessionHandle.restoreLogin();
  if (sessionHandle.isSignedIn() && !isToEnd) homeStorage.beginSignedIn();
  if (!isToEnd) return;
  // The start does not wait for the browser, nor for the school.
  void endLogin()
    .then((logins) => Promise.all(logins.map(endAtSchool)))
    .catch((error: unknown) => APPInitLog.warn('上次登录未能在学校退出', errorJson(error)));
}
