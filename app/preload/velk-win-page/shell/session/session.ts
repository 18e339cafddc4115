import { shallowRef } from 'vue';
import { resolveImageUrl } from '@kit/resolveImageUrl';
import { LoginSDK } from '../../sdk/login';
import { $api } from '../api';
import { conf } from '../conf';
import { setApmUser } from '../monitoring/apm';
import { setTrackingLogin } from '../monitoring/tracking';
import { pageStorage } from '../storage';
import { homeAppStore } from '../store';
import { winStorage } from '../winStorage';
import { loggedEvents, sdkConfig, showLogin } from './loginSdk';

/** As the service gives it, with `avatar` made a whole address. */
export interface UserRecord {
  uid: number | string;
  uname?: string;
  studentName?: string;
  avatar?: string;
  sex?: number;
  birthday?: string | number;
  province?: string;
  city?: string;
  grade?: string;
  schoolName?: string;
  qq?: string;
  pphone?: string;
  studentNameToast?: string;
}

const USER_KEY = 'win_student_userInfo';
const RETRY_MS = 10_000;

export const $userInfo = shallowRef<Partial<UserRecord>>({});

/** The cookie of a login of which the client has not heard yet: it is told as soon as the pupil's id is known. */
let untoldCookie: string | undefined;
/** Counts sign-ins and sign-outs: a record that was asked for before the last one is somebody else's. */
let turn = 0;
/** By `performance.now`. */
let signedInAt = 0;

/** Whether something began before the present pupil signed in, and so says nothing about this login. */
export const isOfEarlierLogin = (begunAt: number): boolean => begunAt < signedInAt;

const tellClient = ({ uid }: UserRecord, cookie: string): void =>
  conf.KCefClient.invokeMethod('Login', uid, String(uid), cookie);

/** The passport has accepted the pupil. */
export async function startSession(cookie: string): Promise<void> {
  turn++;
  signedInAt = performance.now();
  untoldCookie = cookie;
  homeAppStore.dispatch('setIsLogin', true);
  pageStorage.set('is_login', 'true');
  await learnPupil();
}

/** Asks until the record is there: without it, neither the client nor the pages know whose lessons they keep. */
export async function learnPupil(): Promise<void> {
  const asked = turn;
  if (!(await fetchUserInfo())) setTimeout(() => void (asked === turn && learnPupil()), RETRY_MS);
}

/** Gives nothing when it fails, and then changes nothing. */
export async function fetchUserInfo(): Promise<UserRecord | undefined> {
  const asked = turn;
  try {
    const answer = await $api.getUserInfo<UserRecord>();
    if (asked !== turn) return undefined;
    if (!answer.uid) throw new Error('The record names no pupil.');
    const record = { ...answer, avatar: resolveImageUrl(answer.avatar) || conf.AVATAR_DEFAULT };
    pageStorage.set(USER_KEY, JSON.stringify(record));
    applyUserInfo(record);
    if (untoldCookie !== undefined) tellClient(record, untoldCookie);
    untoldCookie = undefined;
    return record;
  } catch (error) {
    console.warn('getUserInfoData', error);
    return undefined;
  }
}

export function applyUserInfo(record: UserRecord): void {
  const { uid, uname, studentName, avatar } = record;
  const before = homeAppStore.getters.uid;
  homeAppStore.dispatch('setUid', uid);
  homeAppStore.dispatch('setUserInfo', { uname, studentName: studentName || '', avatar });
  $userInfo.value = record;
  setApmUser(record);
  setTrackingLogin(uid);
  winStorage.SetWinStorage(USER_KEY, record);
  // Without a cookie the client takes the browser's.
  if (before !== uid) tellClient(record, '');
}

/** Says whether it is done: when the passport cannot be reached, the pupil stays signed in. */
export async function logoutSession(): Promise<boolean> {
  try {
    await (window.loginSDK ?? new LoginSDK(sdkConfig())).logout({});
  } catch (failure) {
    console.warn('退出登录失败', failure);
    return false;
  }
  turn++;
  untoldCookie = undefined;
  conf.KCefClient.invokeMethod('LogOut', {});
  pageStorage.remove(USER_KEY);
  pageStorage.remove('is_login');
  winStorage.DeleteWinStorage(USER_KEY);
  // A service may refuse a signed-out page at any time; the overlay in which the pupil is typing must go on listening.
  if (!showLogin.value) {
    for (const name of ['login', 'logout', 'register', ...loggedEvents] as const) window.loginSDK?.off(name);
  }
  homeAppStore.dispatch('setUid', '');
  homeAppStore.dispatch('setIsLogin', false);
  homeAppStore.dispatch('setUserInfo', {});
  $userInfo.value = {};
  return true;
}
