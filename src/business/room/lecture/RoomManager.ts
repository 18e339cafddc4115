import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import { PC_STAGE_ENUM, RoomType } from '@/config/businessConfig';
import { appState } from '@/data/appState';
import type { RoomInfo } from '@/data/appStateGroups';
import { ILectureUpdateEventName } from '@/enum/lecture';
import globalEventHub, { IAppGlobalEventEnum as Event } from '@/lifecycle/AppEvent';
import { GoClassRoomLog as log } from '@/logger';
import { errorJson } from '@/utils/errors';
import { AIRoomLecture } from '../airoom';
import { EV2AppInit } from '../baseRoomController/EV2AppInit';
import { type ReadyStatus, roomContainerManager } from '../roomContainerSetup';
import { clearListener, getNowStage, PCStageSwitch } from '../stage';
import { LectureUpdateBus } from './LectureUpdateBus';
import { MixRoomLecture } from './MixRoomLecture';
import type { LectureOptions, RoomLecture } from './types';

/** The first time, too, a page has as long as that between its bootstrap and the news of its containers. */
const LISTENS_AFTER_MS = 500;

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
  /** The end of a lecture empties the room's state, but the class may go on with another one. */
  private latest: Pick<RoomInfo, 'roomType' | 'lessonId' | 'courseId'> = {};
  /** What the page has been told of the present lecture's containers. */
  private containers: ReadyStatus | undefined;
  private telling: NodeJS.Timeout | undefined;
  private stopListening: (() => void)[] = [];

  static getInstance(): RoomManager {
    return (this.instance ??= new RoomManager());
  }

  _lectureBootstrap(options: LectureOptions, mainWindow: MainWindow): void {
    if (EV2AppInit.firstLoaded) return this.restart();
    // Nothing would end what the page of a closing room begins.
    if (mainWindow !== EV2AppInit.mainManager || !EV2AppInit.enter) throw new Error('the room is closed');
    const state = appState._getRoomState();
    log.info('LECTURE => BOOTSTRAP', state);
    const { roomType, lessonId, courseId } = state.roomType ? state : this.latest;
    this.latest = { roomType, lessonId, courseId };
    this.running = kindOf(roomType);
    // The room becomes ready once more, which nobody would hear if it still counted as ready.
    if (getNowStage() === PC_STAGE_ENUM.ENTER_ROOM_READY) void PCStageSwitch(PC_STAGE_ENUM.ENTER_ROOM_ING);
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
    this.running = this.containers = undefined;
    clearTimeout(this.telling);
    clearListener();
    if (isSwitch) appState._setRoomState({ isSwitch: false });
    else appState._setRoomState({}, true);
    EV2AppInit.firstLoaded = false;
  }

  /** The page has been loaded anew, and knows nothing of the containers. */
  private restart(): void {
    log.info('LECTURE => RESTART');
    const { containers } = this;
    clearTimeout(this.telling);
    if (containers) this.telling = setTimeout(() => this.tellContainers(containers), LISTENS_AFTER_MS);
  }

  private _bindEvent(): void {
    const close = (): void => this._lectureClose();
    this.stopListening = [
      globalEventHub.once(Event.APP_BEFORE_CLASS_EXIT, close),
      // A window that is destroyed goes without a class exit.
      EV2AppInit.eventHub.once('reset', close),
    ];
    if (this.running) roomContainerManager.whenPermanentInitDone((results) => this.tellContainers(results));
  }

  /** `results`: whether the permanent container of each source type has started. */
  private tellContainers(results: ReadyStatus): void {
    this.containers = results;
    const failed = Object.keys(results).filter((sourceType) => !results[Number(sourceType)]);
    if (failed.length > 0) log.error('直播间容器初始化 存在失败容器： ', failed, results);
    else log.info('直播间容器初始化结果 ', results);
    const data = { status: failed.length > 0 ? 1 : 0, data: results };
    LectureUpdateBus.dispatchToRenderer({ event: ILectureUpdateEventName.INIT_CONTAINER_SETUP, data });
  }

  /** The page has its answer at once; how the step goes is for the log. */
  private run(step: string, work: (lecture: RoomLecture) => Promise<void>): void {
    if (!this.running) return;
    const { name, lecture } = this.running;
    work(lecture).catch((error: unknown) => log.error(`${name} ${step} error`, errorJson(error)));
  }
}

export const roomManager = RoomManager.getInstance();
