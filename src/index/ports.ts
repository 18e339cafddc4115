import { AppManager } from '@/business/app-manager';
import { getThemeFileById, getThemePath } from '@/business/download/themeLookup';
import { classFlow } from '@/business/room/baseRoomController/classFlow';
import { pageApi } from '@/common/application/pageApi';
import { doubleCloud } from '@/common/network/cloudRules/store';
import { loginHolder } from '@/common/network/transport/login';
import { lessonLookups } from '@/data/commonData';
import { sessionHandle } from '@/host/sessionHandle';
import { serveHomePage } from '@/hybrid/main/v1/homePageServices';
import { appLoadFail, ipcInit } from '@/hybrid/main/v1/ipcindex';
import { ActionManager } from '@/hybrid/main/v2/ActionManager';
import { IpcManager } from '@/hybrid/main/v2/IpcManager';
import { tellShown } from '@/hybrid/main/pageObject';
import { checkPorts } from '@/utils/port';

/** Connects the modules that need each other in a circle. Throws if a port has been forgotten. */
export function fillPorts(): void {
  let bus: IpcManager | undefined;
  pageApi.fill({
    ipcInit,
    serveHomePage,
    loadFailed: appLoadFail,
    tellShown,
    registerActions: () => ActionManager.init(),
    setMainWindow(room) {
      bus ??= new IpcManager();
      bus.setMainWindow(room);
      ActionManager.setMainWindow(room);
    },
  });
  classFlow.fill(AppManager);
  loginHolder.fill(sessionHandle);
  lessonLookups.fill({ getAllRules: () => doubleCloud.getAllRules(), getThemePath, getThemeFileById });
  checkPorts();
}
