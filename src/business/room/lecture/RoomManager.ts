import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import { RoomType } from '@/config/businessConfig';
import { appState } from '@/data/appState';
import { ILectureUpdateEventName } from '@/enum/lecture';
import globalEventHub, { IAppGlobalEventEnum as Event } from '@/lifecycle/AppEvent';
import { GoClassRoomLog as log } from '@/logger';
import { errorJson } from '@/utils/errors';
import { AIRoomLecture } from '../airoom';
import { EV2AppInit } from '../baseRoomController/EV2AppInit';
import { roomContainerManager } from '../roomContainerSetup';
import { clearListener } from '../stage';
import { LectureUpdateBus } from './LectureUpdateBus';
import { MixRoomLecture } from './MixRoomLecture';
import type { LectureOptions, RoomLecture } from './types';

interface Kind {
  /** In the log. */
  name: string;
  lecture: RoomLecture;
}

/** Other kinds of room run no lecture here. */
function kindOf(roomType: unknown): Kind | undefined {
  if (roomType === RoomType.MIX_ROOM_LIVE) return { name: 'mixRoom', lecture: MixRoomLecture.getInstance() };
  return roomType === RoomType.AI ? { name: 'aiRoom', lecture: AIRoomLecture.getInstance() } : undefined;
}

/** Runs the lecture of a room once, as its page asks, and ends it with the class at the latest. */
export class RoomManager {
  private static instance: RoomManager | undefined;

  /** What has been begun is ended, whatever the room's state says by then. */
  private running: Kind | undefined;
  private stopListening: (() => void)[] = [];

  static getInstance(): RoomManager {
    return (this.instance ??= new RoomManager());
  }

  _lectureBootstrap(options: LectureOptions, mainWindow: MainWindow): void {
    if (EV2AppInit.firstLoaded) return log.info('LECTURE => RESTART');
    // Nothing would end what the page of a closing room begins.
    if (mainWindow !== EV2AppInit.mainManager || !EV2AppInit.enter) throw new Error('the room is closed');
    const state = appState._getRoomState();
    log.info('LECTURE => BOOTSTRAP', state);
    const { roomType, lessonId, courseId } = state;
    this.running = kindOf(roomType);
    // After a switch the state still holds what the last room has put there.
    const told = roomType === RoomType.AI ? { isAI: true, ...options } : {};
    appState._setRoomState({ roomType, lessonId, courseId, ...told }, true);
    this.run('bootstrap', (lecture) => lecture._bootstrap(options, mainWindow));
    EV2AppInit.firstLoaded = true;
    this._bindEvent();
  }

  _lectureStart(options: LectureOptions, mainWindow: MainWindow): void {
    if (!EV2AppInit.firstLoaded) throw new Error('LectureStart before LectureBootstrap');
    log.info('LECTURE => START', appState._getRoomState().roomType);
    this.run('start', (lecture) => lecture._start(options, mainWindow));
    globalEventHub.emit(Event.APP_CLASS_ENTERED, {});
  }

  _lectureClose(): void {
    const { roomType, isSwitch } = appState._getRoomState();
    log.info('LECTURE => CLOSE', roomType);
    for (const stop of this.stopListening.splice(0)) stop();
    this.run('close', (lecture) => lecture._close());
    this.running = undefined;
    clearListener();
    if (isSwitch) appState._setRoomState({ isSwitch: false });
    else appState._setRoomState({}, true);
    EV2AppInit.firstLoaded = false;
  }

  private _bindEvent(): void {
    const close = (): void => this._lectureClose();
    this.stopListening = [
      globalEventHub.once(Event.APP_BEFORE_CLASS_EXIT, close),
      // A window that is destroyed goes without a class exit.
      EV2AppInit.eventHub.once('reset', close),
    ];
    if (this.running) roomContainerManager.whenPermanentInitDone(tellContainerSetup);
  }

  /** The page has its answer at once; how the step goes is for the log. */
  private run(step: string, work: (lecture: RoomLecture) => Promise<void>): void {
    if (!this.running) return;
    const { name, lecture } = this.running;
    work(lecture).catch((error: unknown) => log.error(`${name} ${step} error`, errorJson(error)));
  }
}

/** `results`: whether the permanent container of each source type has started. */
function tellContainerSetup(results: Readonly<Record<number, boolean>>): void {
  const failed = Object.keys(results).filter((sourceType) => !results[Number(sourceType)]);
  if (failed.length > 0) log.error('直播间容器初始化 存在失败容器： ', failed, results);
  else log.info('直播间容器初始化结果 ', results);
  const data = { status: failed.length > 0 ? 1 : 0, data: results };
  LectureUpdateBus.dispatchToRenderer({ event: ILectureUpdateEventName.INIT_CONTAINER_SETUP, data });
}

export const roomManager = RoomManager.getInstance();
