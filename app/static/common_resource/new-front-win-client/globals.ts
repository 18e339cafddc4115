import mitt from 'mitt';
import { storedRecord } from '@kit/playback/storage';
import { getUrlParam } from '@kit/query';

export const GLOBAL_VUE = mitt<{
  /** Asks the client whether the network is up. */
  checkOnline: undefined;
  /** The client's answer to `checkOnline`. */
  check_is_online: boolean;
}>();

export interface UserInfo {
  isLogin?: boolean;
  uid?: number | string;
  uname?: string;
  avatar?: string;
}

/** The pupil's record as the online home page has stored it. */
export const USER_INFO: UserInfo = storedRecord('win_student_userInfo');

export const VERSION_CODE = Number(getUrlParam('versionCode'));
