import { EV2RoomRouter } from '@/business/room/GoClassRoomService/pageRouter';
import { BvmLog } from '@/logger';
import { coursewareListeners } from './handlers/courseware';
import { SystemListenFunc } from './handlers/machine';
import { noticeListeners } from './handlers/containers';
import { openRoom, windowOf } from './reply';
import type { ListenersV2 } from './types';

/** Compiles only while every message of the contract has its listener. */
export const listenersV2: ListenersV2 = {
  ...SystemListenFunc,
  ...coursewareListeners,
  ...noticeListeners,
  EV2BeforeBwClose(event, room) {
    const tell = (): void => {
      BvmLog.info('BVM_右键关闭');
      event.reply('EV2BeforeBwClose');
    };
    event.onGone(windowOf(openRoom(room)).on('close', tell));
  },
  EV2ReadyPage: (_event, room, step) => EV2RoomRouter.EV2ReadyPage(String(step), openRoom(room)),
};
