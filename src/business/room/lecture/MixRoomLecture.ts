import { sourceManager } from '@/business/download/source-manager';
import { socketManager } from '@/business/long-socket/SocketManager';
import { signalPlayerManager } from '@/business/signal/SignalPlayerManager';
import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import { commonData } from '@/data/commonData';
import { GoClassRoomLog as log } from '@/logger';
import { roomContainerManager } from '../roomContainerSetup/RoomContainerSetup';
import { LectureUpdateBus } from './LectureUpdateBus';
import type { LectureConfig, LectureOptions, RoomLecture } from './types';

type CourseConfig = Readonly<Record<string, { type?: unknown } | undefined>>;

/** Turns the switches of a course into settings of its lecture. Missing switches are off. The page's options win. */
export function translateConfig(options: LectureOptions): LectureConfig {
  const typeOf = (name: string): unknown => (options.courseConfig as CourseConfig | undefined)?.[name]?.type;
  const isREPLAY = typeOf('container_conf') === 0;
  return {
    enableSocketChannel6: typeOf('signo_lcs_channel') === 1,
    enableLocalSignalPlayer: typeOf('signo_local_source') === 1,
    isLBP: typeOf('has_lesson_status') === 0 && !isREPLAY,
    isLIVE: typeOf('teacher_streamconf') === 0 && !isREPLAY,
    isREPLAY,
    isPlayBack: Number(isREPLAY),
    isAI: false,
    ...options,
  };
}

/** The lecture of a live or recorded class. */
export class MixRoomLecture implements RoomLecture {
  private static instance: MixRoomLecture | undefined;

  /** Set from the bootstrap to the close. */
  _config: LectureConfig | null = null;
  private isStarted = false;

  static getInstance(): MixRoomLecture {
    return (this.instance ??= new MixRoomLecture());
  }

  async _bootstrap(options: LectureOptions, mainWindow: MainWindow): Promise<void> {
    const lessonId = commonData.getLessonId();
    const liveRoomId = commonData.getLiveRoomId();
    const sourceConfig = sourceManager.getSourceTypePathCache(String(liveRoomId));
    const config = (this._config = translateConfig({ ...options, lessonId, liveRoomId, sourceConfig }));
    // The connection comes first, because its bootstrap ends the older connection and removes all listeners to signals.
    socketManager._bootstrap(config);
    signalPlayerManager._bootstrap({ ...config }, mainWindow);
    LectureUpdateBus._bootstrap(mainWindow);
  }

  /** The connection opens once the containers can take its signals. */
  async _start(_options: LectureOptions, mainWindow: MainWindow): Promise<void> {
    if (!this._config) throw new Error('the bootstrap has failed');
    // A second start would make every container again and hand it each signal twice.
    if (this.isStarted) return;
    this.isStarted = true;
    roomContainerManager._bootstrap({ config: this._config, mainWindow });
    roomContainerManager.whenPermanentInitDone(() => socketManager._start());
  }

  async _close(): Promise<void> {
    log.info('mixRoom close');
    this._config = null;
    this.isStarted = false;
    socketManager._stop();
    signalPlayerManager._stop();
    const containersStopped = roomContainerManager._stop();
    LectureUpdateBus._stop();
    await containersStopped;
  }
}
