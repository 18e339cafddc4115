import { runtimeConfig } from '@/config/runtimeConfig';
import type { RuntimeConfig } from '@/config/runtimeTypes';
import { initLocalDataKey } from './startRecord';

export const IAppStoreGroupEnum = {
  userInfo: 'userInfo',
  clientState: 'clientState',
  upgradeState: 'upgradeState',
  homeInfo: 'homeInfo',
  roomInfo: 'roomInfo',
  metricInfo: 'metricInfo',
} as const;
export type IAppStoreGroupEnum = (typeof IAppStoreGroupEnum)[keyof typeof IAppStoreGroupEnum];

type Values = Record<string, unknown>;

export interface UserInfo {
  uid: number | string;
  name: string;
  /** The login cookie as "name=value". */
  cookie: string;
  setting: Values;
  tel?: string;
}

export interface ClientState {
  runtimeConfig: RuntimeConfig;
  grayConfig: ReturnType<typeof initLocalDataKey>;
  APP_INFO: Values;
  KRV_SYS_INFO: Values;
  mediaTime: number;
  serverDiffTime: number;
  ntpDiffTime: number;
  isOnline: number;
  preventSleepId: number;
  EV2CloudRules: Values;
  isOpenSwitchTestWindow: number;
}

/** The class in progress. AI rooms add all options with which their lecture was started. */
export interface RoomInfo extends Values {
  lectureInfo?: Values;
  /** "normal" if the class could not be opened. */
  roomType?: number | 'normal';
  lessonId?: string | number;
  courseId?: string | number;
  /** The pupil enters this class by a switch from a room that is already open. */
  isSwitch?: boolean;
  isAI?: boolean;
}

export interface AppStateGroups {
  homeInfo: Values;
  userInfo: UserInfo;
  clientState: ClientState;
  roomInfo: RoomInfo;
  upgradeState: Values;
  /** Absent until it is first set. */
  metricInfo?: Values;
}

export const initState = (): AppStateGroups => ({
  homeInfo: {},
  userInfo: { uid: 0, name: '', cookie: '', setting: {} },
  clientState: {
    runtimeConfig: structuredClone(runtimeConfig),
    grayConfig: initLocalDataKey(),
    APP_INFO: {},
    KRV_SYS_INFO: {},
    mediaTime: 0,
    serverDiffTime: 0,
    ntpDiffTime: 0,
    isOnline: 1,
    preventSleepId: -1,
    EV2CloudRules: {},
    isOpenSwitchTestWindow: 0,
  },
  roomInfo: { lectureInfo: {} },
  upgradeState: {},
});
