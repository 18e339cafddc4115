import { sourceManager } from '@/business/download/source-manager';
import socketManager from '@/business/long-socket';
import { signalPlayerManager } from '@/business/signal';
import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import { commonData } from '@/data/commonData';
import { GoClassRoomLog as log } from '@/logger';
import { roomContainerManager } from '../roomContainerSetup';
import { LectureUpdateBus } from './LectureUpdateBus';
import { translateConfig } from './mixRoomConfig';
import type { LectureConfig, LectureOptions, RoomLecture } from './types';

/** The lecture of a live or recorded class. */
export class MixRoomLecture implements RoomLecture {
  private static instance: MixRoomLecture | undefined;

  /** From the bootstrap to the close. */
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
    // First: it ends the older connection, and with that goes whoever listens to signals.
    socketManager._bootstrap(config);
    signalPlayerManager._bootstrap({ ...config }, mainWindow);
    LectureUpdateBus._bootstrap(mainWindow);
  }

  /** The connection opens once the containers can take its signals. */
  async _start(_options: LectureOptions, mainWindow: MainWindow): Promise<void> {
    if (!this._config) throw new Error('the bootstrap has failed');
    // A second start would make every container anew, and hand it each signal twice.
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
