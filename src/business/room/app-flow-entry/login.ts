import { homeStorage } from '@/business/BaseLaunchService/homeStorage';
import { AppUpgrade } from '@/business/upgrade/AppUpgrade';
import { apmTool } from '@/common/monitor';
import { ApmSwitchMatch } from '@/common/network/switches/apmSwitchMatch';
import { doubleCloud } from '@/common/network/cloudRules/store';
import { studentAppConfig } from '@/config/studentAppConfig';
import { appState } from '@/data/appState';
import { localData } from '@/data/localData';
import { memoryData } from '@/data/memoryData';
import { LocalDataKey, MemoryKey } from '@/enum/storeKeys';
import { createPPAPIJson } from '@/host/helper';
import { sessionHandle } from '@/host/sessionHandle';
import type { HostPage } from '@/shell';
import globalEventHub, { IAppGlobalEventEnum } from '@/lifecycle/AppEvent';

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

/** Deletes the login everywhere, but keeps the id of the last pupil. */
export async function handleLogout(): Promise<void> {
  await homeStorage.forget(await sessionHandle.logOut());
}
