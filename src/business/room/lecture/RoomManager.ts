import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import { PC_STAGE_ENUM, RoomType } from '@/config/businessConfig';
import { appState } from '@/data/appState';
import type { RoomInfo } from '@/data/appStateGroups';
import { ILectureUpdateEventName } from '@/enum/lecture';
import globalEventHub, { IAppGlobalEventEnum as Event } from '@/lifecycle/AppEvent';
import { GoClassRoomLog as log } from '@/logger';
import { errorJson } from '@/utils/errors';
import { AIRoomLecture } from '../airoom/AIRoomLecture';
import { EV2AppInit } from '../baseRoomController/EV2AppInit';
import { type ReadyStatus, roomContainerManager } from '../roomContainerSetup/RoomContainerSetup';
import { clearListener, getNowStage, PCStageSwitch } from '../stage';
import { LectureUpdateBus } from './LectureUpdateBus';
import { MixRoomLecture } from './MixRoomLecture';
import type { LectureOptions, RoomLecture } from './types';

/** A page that was loaded again gets this time before it hears of its containers, as it did the first time. */
const LISTENS_AFTER_MS = 500;

interface Kind {
  /** Name in the log. */
  name: string;
  lecture: RoomLecture;
}

/** Returns nothing for kinds of rooms that have no lecture here. */
function kindOf(roomType: unknown): Kind | undefined {
  if (roomType === RoomType.MIX_ROOM_LIVE) return { name: 'mixRoom', lecture: MixRoomLecture.getInstance() };
  return roomType === RoomType.AI ? { name: 'aiRoom', lecture: AIRoomLecture.getInstance() } : undefined;
}

/** Runs the lecture of a room when its page asks for it, and ends it with the class at the latest. */
export class RoomManager {
  private static instance: RoomManager | undefined;

  /** The lecture that has begun. It is the one to end, whatever kind the room's state names by then. */
  private running: Kind | undefined;
  /** The end of a lecture empties the room's state, but the class may go on with another one. */
  private latest: Pick<RoomInfo, 'roomType' | 'lessonId' | 'courseId'> = {};
  /** The latest news of the lecture's containers that the page has got. */
  private containers: ReadyStatus | undefined;
  private telling: NodeJS.Timeout | undefined;
  private stopListening: (() => void)[] = [];

  static getInstance(): RoomManager {
    return (this.instance ??= new RoomManager());
  }

  _lectureBootstrap(options: LectureOptions, mainWindow: MainWindow): void {
    if (EV2AppInit.firstLoaded) return this.restart();
    // A closing room may not begin a lecture, since nothing would end it.
    if (mainWindow !== EV2AppInit.mainManager || !EV2AppInit.enter) throw new Error('the room is closed');
    const state = appState._getRoomState();
    log.info('LECTURE => BOOTSTRAP', state);
    const { roomType, lessonId, courseId } = state.roomType ? state : this.latest;
    this.latest = { roomType, lessonId, courseId };
    this.running = kindOf(roomType);
    // The room will become ready once more. Listeners hear of that only if it does not count as ready now.
    if (getNowStage() === PC_STAGE_ENUM.ENTER_ROOM_READY) void PCStageSwitch(PC_STAGE_ENUM.ENTER_ROOM_ING);
    // After a switch the state still holds data of the last room.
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

  /** Tells a page that was loaded again about the containers. */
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
      // The event above does not come if the window is destroyed.
      EV2AppInit.eventHub.once('reset', close),
    ];
    if (this.running) roomContainerManager.whenPermanentInitDone((results) => this.tellContainers(results));
  }

  /** `results` tells for each source type whether its permanent container has started. */
  private tellContainers(results: ReadyStatus): void {
    this.containers = results;
    const failed = Object.keys(results).filter((sourceType) => !results[Number(sourceType)]);
    if (failed.length > 0) log.error('直播间容器初始化 存在失败容器： ', failed, results);
    else log.info('直播间容器初始化结果 ', results);
    const data = { status: failed.length > 0 ? 1 : 0, data: results };
    LectureUpdateBus.dispatchToRenderer({ event: ILectureUpdateEventName.INIT_CONTAINER_SETUP, data });
  }

  /** Does not wait: the page gets its reply at once, and a failure goes to the log. */
  private run(step: string, work: (lecture: RoomLecture) => Promise<void>): void {
    if (!this.running) return;
    const { name, lecture } = this.running;
    work(lecture).catch((error: unknown) => log.error(`${name} ${step} error`, errorJson(error)));
  }
}

export const roomManager = RoomManager.getInstance();
