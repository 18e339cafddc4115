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

/** The service's record, with `avatar` as a complete address. */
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

/** The cookie of a login that the client does not know of yet. It is told as soon as the pupil's id is known. */
let untoldCookie: string | undefined;
/** Counts sign-ins and sign-outs. A user record that was requested before the latest is outdated. */
let turn = 0;
/** On the clock of `performance.now`. */
let signedInAt = 0;

/** Whether something began before the present pupil signed in. Then it says nothing about this login. */
export const isOfEarlierLogin = (begunAt: number): boolean => begunAt < signedInAt;

const tellClient = ({ uid }: UserRecord, cookie: string): void =>
  conf.KCefClient.invokeMethod('Login', uid, String(uid), cookie);

/** Called when the passport has accepted the pupil. */
export async function startSession(cookie: string): Promise<void> {
  turn++;
  signedInAt = performance.now();
  untoldCookie = cookie;
  homeAppStore.dispatch('setIsLogin', true);
  pageStorage.set('is_login', 'true');
  await learnPupil();
}

/**
 * Asks for the user record until it arrives. Without it, neither the client nor the pages know whose lessons they keep.
 */
export async function learnPupil(): Promise<void> {
  const asked = turn;
  if (!(await fetchUserInfo())) setTimeout(() => void (asked === turn && learnPupil()), RETRY_MS);
}

/** Returns undefined if it fails, and then changes nothing. */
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
  // If the cookie is empty, the client uses the browser's.
  if (before !== uid) tellClient(record, '');
}

/** Returns whether the pupil is signed out. If the passport cannot be reached, the pupil stays signed in. */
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
  // A refusal by a service can also lead here while the pupil types in the overlay, which must then keep its listeners.
  if (!showLogin.value) {
    for (const name of ['login', 'logout', 'register', ...loggedEvents] as const) window.loginSDK?.off(name);
  }
  homeAppStore.dispatch('setUid', '');
  homeAppStore.dispatch('setIsLogin', false);
  homeAppStore.dispatch('setUserInfo', {});
  $userInfo.value = {};
  return true;
}
