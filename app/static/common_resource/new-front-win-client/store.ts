/*
 * Shares one reactive login state among its importers, starting as logged out.
 */
import { reactive } from 'vue';
import type { UserInfo } from './globals';

interface Store extends Required<Pick<UserInfo, 'isLogin' | 'uid'>> {
  userInfo: Pick<UserInfo, 'uname' | 'avatar'>;
}

export const store = reactive<Store>({ isLogin: false, uid: '', userInfo: {} });
