import { appState } from '@/data/appState';
import { listOf } from '@/enum/answers';
import { LocalDataKey } from '@/enum/storeKeys';
import { commonData } from '@/data/commonData';
import { isObject } from '@/utils/kinds';
import type { SocketParameters } from './declare';

/** The part of a lecture's configuration that the long connection needs. */
export interface SocketConfig {
  isAI?: boolean;
  enableSocketChannel6?: boolean;
  isLIVE?: boolean | number;
}

/** The data of an AI room is in the room's state. The pages of all other rooms write theirs into the common data. */
function roomData(isAI: boolean | undefined) {
  if (isAI) {
    const { lcsConfig, liveRoomId, streamRoomId, isLowDevice } = appState._getRoomState();
    return { lcsConfig, liveRoomId, streamId: streamRoomId, isLowDevice };
  }
  return {
    lcsConfig: commonData.getInitData()?.lcsConfig,
    liveRoomId: commonData.getLiveRoomId(),
    streamId: commonData.getStreamConf()?.streamId,
    isLowDevice: commonData.getLowDevice(),
  };
}

/** Returns 0 unless a teacher is reviewing the lesson. */
export const qualityCheckOf = ({ isAI }: SocketConfig): number =>
  Number(isAI ? appState._getRoomState().qualityCheck : commonData.getQualityCheck()) || 0;

export function roomParameters({ isAI, enableSocketChannel6, isLIVE }: SocketConfig): SocketParameters {
  const { lcsConfig, liveRoomId, streamId, isLowDevice } = roomData(isAI);
  const { uid } = appState._getUserState();
  const entries = listOf(lcsConfig).filter(isObject);
  const regCacheID = `${LocalDataKey.LCS_CONNECT_ID_PREFIX}${uid}`;
  return {
    uid,
    connectID: `${regCacheID}${String(liveRoomId)}`,
    regCacheID,
    scsConfig: entries.find((entry) => Number(entry.liveRoomId) === Number(liveRoomId)),
    streamId,
    liveRoomId,
    lessonId: appState._getRoomState().lessonId,
    enableChannel6: enableSocketChannel6,
    enableNsock: false,
    needSave2Reg: !isAI && Boolean(isLIVE),
    enablePongCheck: !isLowDevice,
  };
}
