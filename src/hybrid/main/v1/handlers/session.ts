import { AppManager, IEntryEnum } from '@/business/app-manager';
import { isRoomOpen } from '@/business/BaseLaunchService/window';
import { handleLogin, handleLogout } from '@/business/room/app-flow-entry/login';
import { presentClass } from '@/business/room/presentClass';
import { canInstall, installFetchedByPage, noteInstaller } from '@/business/upgrade/installer';
import { UpLoad } from '@/common/monitor';
import { doubleCloud } from '@/common/network/cloudRules/store';
import { memoryData } from '@/data/memoryData';
import { ExitRoomType } from '@/enum/common';
import { MemoryKey } from '@/enum/storeKeys';
import { IpcLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { getListenerWindow } from '../commonMethods';
import type { HandlersV1 } from '../types';

interface Lesson {
  lessonId: string | number;
  courseId: string | number;
}

const log = (...parts: unknown[]): void => IpcLog.info('v1', ...parts);

/** Pages send the pupil's ids and numbers as texts or as numbers. */
const textOf = (value: unknown): string => (typeof value === 'string' || typeof value === 'number' ? `${value}` : '');

/** Session, classes and updates. */
export const sessionHandlers = {
  GoClassRoom: (_event, [fromid, entry]) => AppManager.entryHandle(IEntryEnum.GoClassRoomEntry, [fromid, entry]),
  ExitClassRoom(event, [fromid, args]) {
    const options = [getListenerWindow(event, fromid).id, args] as const;
    return AppManager.entryHandle(IEntryEnum.ExitRoomEntry, { from: ExitRoomType.fromActionV1, options });
  },
  IsGoClassRoom: () => log('IsGoClassRoom'),

  Login(event, [, [tel, uid, cookie]]) {
    log('Login');
    const request = { page: event.sender.page, reply: (record: object) => event.reply('SystemInfo', { ...record }) };
    return handleLogin(request, [textOf(tel), typeof uid === 'number' ? uid : textOf(uid), textOf(cookie)]);
  },
  LogOut: () => handleLogout(),

  GetCourseInfo(_event, [, text]) {
    try {
      const { lessonId, courseId } = JSON.parse(text) as Lesson;
      memoryData.set(MemoryKey.lessonId, lessonId);
      memoryData.set(MemoryKey.courseId, courseId);
      UpLoad.updateUser();
    } catch (error) {
      IpcLog.error('GetCourseInfo', errorJson(error));
    }
  },

  async GetCourseCloudReqCtrl(event, [, text]) {
    const { lessonId, courseId } = JSON.parse(text) as Lesson;
    if (!(await doubleCloud.getCourseRules({ lessonId, courseId }))) return;
    event.reply('RetCourseCloudReqCtrl', { errNo: 0, errMsg: '', name: 'RetCourseCloudReqCtrl' });
  },
  async RefreshCloudRules() {
    // A page may have fetched the rules of a class that nobody enters. `presentClass` does not know a class that a module of
    // the school shows in a window of its own.
    if (!presentClass.isOn && !isRoomOpen()) await doubleCloud.removeCourseRules();
    await doubleCloud.updateBeforeClassRules();
  },

  NeedUpdate: () => log('NeedUpdate'),
  startUpdate: (event) => event.reply('UpdateDir', { PATH: canInstall() ? noteInstaller() : '' }),
  endUpdate: () => installFetchedByPage(),
} satisfies Partial<HandlersV1>;
