// The pupil's session, as far as the shell needs it.
import { $api } from '../api';
import { pageStorage } from '../storage';
import { homeAppStore } from '../store';

export interface UserRecord {
  uid: number;
  uname: string;
}

export async function fetchUserInfo(): Promise<UserRecord | undefined> {
  try {
    const record = await $api.getUserInfo<UserRecord>();
    homeAppStore.dispatch('setUid', record.uid);
    homeAppStore.dispatch('setUserInfo', record);
    return record;
  } catch (error) {
    console.warn('getUserInfoData', error);
  }
}

export function reloginForShortTime(): void {
  pageStorage.remove('is_login');
  homeAppStore.dispatch('setIsLogin', false);
}

export const relogin = reloginForShortTime;
