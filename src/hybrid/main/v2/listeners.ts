import { EV2RoomRouter } from '@/business/room/GoClassRoomService/pageRouter';
import { BvmLog } from '@/logger';
import { notThereYet } from '@/logger/notThereYet';
import type { MessageNameV2 } from '../../sharedIPC/v2/messages';
import { coursewareListeners } from './handlers/courseware';
import { generalFileListeners } from './offlineLessons';
import { noticeListeners } from './handlers/containers';
import { openRoom, windowOf } from './reply';
import type { ListenersV2 } from './types';

/** The listeners that exist. */
const ready = {
  ...coursewareListeners,
  ...generalFileListeners,
  ...noticeListeners,
  EV2BeforeBwClose(event, room) {
    windowOf(openRoom(room)).on('close', () => {
      BvmLog.info('BVM_右键关闭');
      event.reply('EV2BeforeBwClose');
    });
  },
  EV2ReadyPage: (_event, room, step) => EV2RoomRouter.EV2ReadyPage(String(step), openRoom(room)),
} satisfies Partial<ListenersV2>;

/** Messages whose part of the client is still to come. */
const awaited = ['EV2SystemLock', 'EV2ListenNetwork', 'EV2ListentVolume'] as const satisfies readonly MessageNameV2[];

/** Compiles only while no message is among both. */
const missing: readonly Exclude<MessageNameV2, keyof typeof ready>[] = awaited;

const later = Object.fromEntries(
  missing.map((name): [string, () => void] => [name, () => void notThereYet(name)]),
) as unknown as Pick<ListenersV2, (typeof awaited)[number]>;

/** Compiles only while every message of the contract is among one of them. */
export const listenersV2: ListenersV2 = { ...ready, ...later };
