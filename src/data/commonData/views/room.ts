import type { SwitchEntry, UserEntry } from '@/enum/commonData';
import { isObject } from '@/utils/kinds';
import type { ViewContext } from './context';
import { fieldOf, listOf, recordOf } from './shapes';

/** What kind of room the pupil is in, who is there and what is switched on. */
export function roomViews({ store, data }: ViewContext) {
  const roomIsOneOf = (...types: number[]): boolean =>
    types.includes(Number(fieldOf(data.getCurrentRoom(), 'roomType')));
  const mixRoomIsOneOf = (...types: number[]): boolean => types.includes(data.getMixRoomType());

  function getSwitchConfig(): SwitchEntry[];
  function getSwitchConfig(name: string): SwitchEntry | undefined;
  function getSwitchConfig(name?: string): SwitchEntry[] | SwitchEntry | undefined {
    const all = listOf(data.getSwitchConfig()) as SwitchEntry[];
    return name ? all.find((entry) => fieldOf(entry, 'name') === name) : all;
  }

  return {
    HALF_LIVE: () => roomIsOneOf(7, 8),
    IS_MATH: () => roomIsOneOf(5, 7),
    IS_LBP: () => roomIsOneOf(11),
    IS_LIVE: () => mixRoomIsOneOf(1),
    IS_REPLAY: () => mixRoomIsOneOf(3),
    IS_LBP_AND_REPLAY: () => mixRoomIsOneOf(2, 3),
    isTeamTwo: () => getSwitchConfig('Groupv2pk')?.status === 1,
    isTeamTwoPlayback: () => fieldOf(data.getPlaybackData(), 'groupV2PKGray') === 1,
    canLoadModule: (_name: string) => true,
    isSitRoom43: () => fieldOf(data.getRoomRatioValue(), 'isSitRoom43'),
    isSitRoom169: () => fieldOf(data.getRoomRatioValue(), 'isSitRoom169'),

    getSwitchConfig,
    getInitSwitchConfig: getSwitchConfig,
    setInitSwitchConfig: (list: unknown): void => data.setSwitchConfig(list),

    getEnterRoomConfig: () => ({
      flow: store.getLocalData('ENTER_ROOM_PAGE_FLOW') as string[] | null | undefined,
      pageConfig: store.getLocalData('ENTER_ROOM_CONFIG'),
    }),

    /** Returns the pupil's own entry among the users. An id as a number and the same id as a text do not match. */
    getMyData(): UserEntry | undefined {
      const uid = data.getUid();
      if (uid === undefined) return undefined;
      return listOf(data.getUserList()).find((user) => fieldOf(user, 'studentUid') === uid) as UserEntry | undefined;
    },

    /** Applies a change of the lesson's state to the stored records. Missing records are not created. */
    updateInitDataStatus(payload: unknown): void {
      const change = recordOf(payload);
      const room = data.getInitData();
      if ('livingScenes' in change && isObject(room)) data.setInitData({ ...room, livingScenes: change.livingScenes });
      const current = data.getCurrentRoom();
      if ('status' in change && isObject(current)) data.setCurrentRoom({ ...current, lessonStatus: change.status });
      if (Array.isArray(change.userList)) {
        const changes = change.userList as unknown[];
        data.setUserlist(
          listOf(data.getUserList()).map((user, index) => ({ ...recordOf(user), ...recordOf(changes[index]) })),
        );
      }
    },
  };
}
