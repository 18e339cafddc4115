// State that all pages share until the next load. Read it through `getters`, and change it with `dispatch`.
import { lowerFirst } from 'lodash-es';
import { computed, reactive, toRefs } from 'vue';
import type { Courses } from '@kit/playback/lessons';
import { getUrlParam } from '@kit/query';
import { setApmUser } from './monitoring/apm';

interface Hardware {
  /** The client's runtime configuration. */
  appInfo: { appId?: string };
  osType: string;
  isTamselOnline: boolean;
  versionCode: string | null;
}

interface User {
  /** At the start this is the stored text or null, so only test whether it is truthy. */
  isLogin: boolean | string | null;
  uid: string | number;
  userInfo: { uname?: string; studentName?: string; avatar?: string };
  /** The lessons on disk. */
  cacheList: Courses;
}

/** "setUid" takes a `uid`, and so on. */
type Values = { [Field in keyof (Hardware & User) as `set${Capitalize<Field>}`]: (Hardware & User)[Field] };

const state: Hardware & User = reactive({
  appInfo: {},
  osType: 'stuwin',
  isTamselOnline: false,
  versionCode: '',
  isLogin: true,
  uid: '',
  userInfo: {},
  cacheList: {},
});
const osType = computed(() => state.osType || getUrlParam('os'));

export const homeAppStore = {
  getters: reactive({
    ...toRefs(state),
    osType,
    isMac: computed(() => osType.value === 'macos'),
    versionCode: computed(() => state.versionCode || getUrlParam('versionCode')),
  }) as Readonly<Hardware & User & { isMac: boolean }>,

  commit<Type extends keyof Values>(type: Type, value: Values[Type]): void {
    Object.assign(state, { [lowerFirst(type.slice('set'.length))]: value });
    if (type === 'setUserInfo') setApmUser({ uid: state.uid, ...state.userInfo });
  },

  dispatch<Type extends Exclude<keyof Values, 'setOsType' | 'setVersionCode'>>(type: Type, value: Values[Type]): void {
    homeAppStore.commit(type, value);
    if (type === 'setAppInfo' && state.appInfo.appId === 'rovoduzuz') homeAppStore.commit('setIsTamselOnline', true);
  },
};

export const DEFAULT_APP_ID = 'velkinora';

export const appId = (): string => homeAppStore.getters.appInfo.appId || DEFAULT_APP_ID;
