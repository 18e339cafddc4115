// State that all pages share until the next load. Read it through `getters`, and change it with `dispatch`.
import { type ActionTree, createStore, type Module, type MutationTree } from 'vuex';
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
type Setters<State> = { [Field in keyof State & string as `set${Capitalize<Field>}`]: State[Field] };
type Mutations = Setters<Hardware & User>;
type Actions = Omit<Mutations, 'setOsType' | 'setVersionCode'>;

interface HomeAppStore {
  readonly getters: Readonly<Hardware & User & { isMac: boolean }>;
  commit<Type extends keyof Mutations>(type: Type, value: Mutations[Type]): void;
  /** The change is complete when this returns. */
  dispatch<Type extends keyof Actions>(type: Type, value: Actions[Type]): void;
}

const setterOf = (field: string): string => `set${field[0].toUpperCase()}${field.slice(1)}`;

/** Makes a getter and a mutation for each field, and an action for the fields in `byAction`. */
function fields<State extends object>(state: State, byAction: (keyof State & string)[]) {
  const getters: Record<string, (state: State) => unknown> = {};
  const mutations: MutationTree<State> = {};
  const actions: ActionTree<State, unknown> = {};
  for (const field of Object.keys(state) as (keyof State & string)[]) {
    const type = setterOf(field);
    getters[field] = (state) => state[field];
    mutations[type] = (state, value: State[typeof field]) => void (state[field] = value);
    if (byAction.includes(field)) actions[type] = (context, value: unknown) => context.commit(type, value);
  }
  return { state, getters, mutations, actions } satisfies Module<State, unknown>;
}

const hardware = fields<Hardware>({ appInfo: {}, osType: 'stuwin', isTamselOnline: false, versionCode: '' }, [
  'isTamselOnline',
]);
hardware.getters.osType = ({ osType }) => osType || getUrlParam('os');
hardware.getters.isMac = (state) => hardware.getters.osType(state) === 'macos';
hardware.getters.versionCode = ({ versionCode }) => versionCode || getUrlParam('versionCode');
hardware.actions.setAppInfo = (context, appInfo: Hardware['appInfo']) => {
  if (appInfo.appId === 'rovoduzuz') context.commit('setIsTamselOnline', true);
  context.commit('setAppInfo', appInfo);
};

const user = fields<User>({ isLogin: true, uid: '', userInfo: {}, cacheList: {} }, [
  'isLogin',
  'uid',
  'userInfo',
  'cacheList',
]);
user.mutations.setUserInfo = (state, userInfo: User['userInfo']) => {
  state.userInfo = userInfo;
  setApmUser({ uid: state.uid, ...userInfo });
};

export const homeAppStore: HomeAppStore = createStore<unknown>({ modules: { hardware, user } });

export const DEFAULT_APP_ID = 'velkinora';

export const appId = (): string => homeAppStore.getters.appInfo.appId || DEFAULT_APP_ID;
