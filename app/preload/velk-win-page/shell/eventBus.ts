// Events between components that do not know each other. `$emit` calls the handlers in the order of their subscription.
import { onScopeDispose } from 'vue';
import type { Courses } from '@kit/playback/lessons';

export const EVENTS = {
  SHOW_LOGIN: 'showLogin',
  RELOGIN_SUCCESS: 'reloginSuccess',
  CLOSE_IFRAME: 'closeIframe',
  GET_CACHE_LIST: 'getCacheList',
  CHECK_UPDATE: 'checkUpdate',
  CLOSE_DEVICE_TEST: 'closeDeviceTest',
  CHANGE_PAGE_SIZE: 'changePageSize',
  CHECK_DEVICE_FINISH: 'checkDeviceFinish',
  LIVING_LOADING: 'showLivingLoading',
  ENTER_LIVE_CLASS: 'enterLiveClass',
  FINISH_CLOSE_BV: 'finishCloseBV',
  LOGIN_EXPIRED: 'loginExpired',
  // Reserved: nothing in this application sends or handles them.
  PAGE_REFRESH: 'pageRefresh',
  GOTO_NOLOGIN: 'tonologin',
  RET_MAX: 'retMax',
  CHECK_ONLINE: 'checkOnline',
  CHECK_IS_ONLINE: 'check_is_online',
  CHECK_UPDATE_END: 'check-update-end',
  UPDATE_IFRAME_PAGE: 'updateFrameCourseList',
  OPEN_POPPER_IFRAME: 'openPopperIframe',
  TOGGLE_MENU: 'toggleMenu',
  SHOW_MASK: 'showMask',
  DOWNLOAD_COURSE_DIALOG: 'downloadCourseDialog',
  CACHE_COURSE_DIALOG: 'cacheCourseDialog',
  COURSE_MATERIALS_DIALOG: 'courseMaterialsDialog',
  MATERIALS_SUB_FOLDER_DIALOG: 'materialsSubFolderDialog',
  IFRAME_PAGE_REACTIVE: 'iframePageReactive',
} as const;

/** What events carry. Events that are not listed carry nothing. */
interface Payloads {
  reloginSuccess: [loginResult: unknown];
  getCacheList: [callback: (files: { endedFiles?: Courses }) => void];
  checkUpdate: [boolean, boolean];
  showLivingLoading: [isShown: boolean];
  /** When the request was made that a service has refused, on the clock of `performance.now`. */
  loginExpired: [askedAt: number];
}

type EventName = (typeof EVENTS)[keyof typeof EVENTS];
type Payload<Name> = Name extends keyof Payloads ? Payloads[Name] : [];
type Handler<Name> = (...payload: Payload<Name>) => unknown;

let subscriptions: { name: string; handler: unknown; isOnce: boolean }[] = [];

export const eventBus = {
  $on<Name extends EventName>(name: Name, handler: Handler<Name>): void {
    subscriptions.push({ name, handler, isOnce: false });
  },

  /** @offered */
  $once<Name extends EventName>(name: Name, handler: Handler<Name>): void {
    subscriptions.push({ name, handler, isOnce: true });
  },

  /** Removes the handler, or all handlers of the event if none is given. */
  $off<Name extends EventName>(name: Name, handler?: Handler<Name>): void {
    subscriptions = subscriptions.filter((one) => one.name !== name || (handler && one.handler !== handler));
  },

  $emit<Name extends EventName>(name: Name, ...payload: Payload<Name>): void {
    const called = subscriptions.filter((one) => one.name === name);
    subscriptions = subscriptions.filter((one) => !(one.isOnce && one.name === name));
    for (const { handler } of called) (handler as Handler<Name>)(...payload);
  },
};

/** Handles the event until the component ends. */
export function onBus<Name extends EventName>(name: Name, handler: Handler<Name>): void {
  eventBus.$on(name, handler);
  onScopeDispose(() => eventBus.$off(name, handler));
}
