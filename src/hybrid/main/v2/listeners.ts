import { containerMethod } from '@/business/container/ContainerMethod';
import { EV2RoomRouter } from '@/business/room/GoClassRoomService/pageRouter';
import { SignalManager } from '@/business/signal/common/SignalManager';
import { BvmLog } from '@/logger';
import { coursewareListeners } from './handlers/courseware';
import { SystemListenFunc } from './handlers/machine';
import { openRoom, windowOf } from './reply';
import type { ListenersV2 } from './types';

/**
 * The listener of each message of the contract. Does not compile while one is missing. A subscription lasts as long as
 * the document that has asked for it.
 */
export const listenersV2: ListenersV2 = {
  ...SystemListenFunc,
  ...coursewareListeners,
  EV2ContainerPeriod(event) {
    const stop = containerMethod.onAction((notice) => event.reply('EV2ContainerPeriod', notice));
    event.onGone(stop);
  },
  EV2Notice(event) {
    const stop = SignalManager.onAction((text) => event.reply('EV2Notice', text));
    event.onGone(stop);
  },
  EV2BeforeBwClose(event, room) {
    const tell = (): void => {
      BvmLog.info('BVM_右键关闭');
      event.reply('EV2BeforeBwClose');
    };
    event.onGone(windowOf(openRoom(room)).on('close', tell));
  },
  EV2ReadyPage: (_event, room, step) => EV2RoomRouter.EV2ReadyPage(String(step), openRoom(room)),
};
