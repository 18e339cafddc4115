import { AppManager, IAPPStageEnum, IEntryEnum } from '@/business/app-manager';
import { EV2AppInit } from '@/business/room/baseRoomController/EV2AppInit';
import { connectRooms as connect } from '@/business/room/services';
import { connectSteps } from '@/business/setup/steps';
import { ActionManager } from '@/hybrid/main/v2/ActionManager';
import { IpcManager } from '@/hybrid/main/v2/IpcManager';
import { notThereYet } from '@/hybrid/main/notThereYet';
import { GoClassRoomLog } from '@/logger';
import { errorJson } from '@/utils/errors';

/** Class rooms and what they need of those who build on them. */
export function connectRooms(): void {
  let bus: IpcManager | undefined;
  connectSteps({ setUpRooms: () => EV2AppInit.setup() });
  connect({
    exitRoom(request) {
      AppManager.entryHandle(IEntryEnum.ExitRoomEntry, request).catch((error: unknown) =>
        GoClassRoomLog.error('退出教室异常', errorJson(error)),
      );
    },
    classGoesOn() {
      const { roomType, lessonId, courseId } = AppManager.contextData;
      AppManager.stage(IAPPStageEnum.APP_ENTER_ROOM, { roomType, lessonId, courseId });
    },
    registerActions: () => ActionManager.init(),
    setMainWindow(room) {
      bus ??= new IpcManager();
      bus.setMainWindow(room);
      ActionManager.setMainWindow(room);
    },
    async openFirstGeneration() {
      notThereYet('first-generation room');
      return false;
    },
    async openOffline() {
      notThereYet('offline room');
      return false;
    },
    startRealTimeClient: () => void notThereYet('realTimeClient'),
  });
}
