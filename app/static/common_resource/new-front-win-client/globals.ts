import mitt from 'mitt';
import { storedRecord } from '@kit/playback/storage';
import { getUrlParam } from '@kit/query';

export const GLOBAL_VUE = mitt<{
  /** Asks the client whether the network is up. */
  checkOnline: undefined;
  /** Its answer. */
  check_is_online: boolean;
}>();

export interface UserInfo {
  isLogin?: boolean;
  uid?: number | string;
  uname?: string;
  avatar?: string;
}

/** As the online home page has left it. */
export const USER_INFO: UserInfo = storedRecord('win_student_userInfo');

export const VERSION_CODE = Number(getUrlParam('versionCode'));
