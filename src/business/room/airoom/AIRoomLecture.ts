import { type RoomId, sourceManager } from '@/business/download/source-manager';
import { socketManager } from '@/business/long-socket/SocketManager';
import { signalPlayerManager } from '@/business/signal/SignalPlayerManager';
import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import { GoClassRoomLog as log } from '@/logger';
import { LectureUpdateBus } from '../lecture/LectureUpdateBus';
import type { LectureConfig, LectureOptions, RoomLecture } from '../lecture/types';
import { roomContainerManager } from '../roomContainerSetup/RoomContainerSetup';
import { AISignalPlayer } from './AISignalPlayer';

const CONTAINERS_AFTER_MS = 500;

const defaults = {
  enableSocketChannel6: true,
  enableLocalSignalPlayer: true,
  isLBP: 0,
  isLIVE: 0,
  isREPLAY: 0,
  isPlayBack: 0,
  isAI: true,
};

/** The lecture of a prepared lesson, whose room page decides when an interaction begins and ends. */
export class AIRoomLecture implements RoomLecture {
  private static instance: AIRoomLecture | undefined;

  /** Set from the bootstrap to the close. */
  _config: LectureConfig | null = null;
  private containersDue: NodeJS.Timeout | undefined;

  static getInstance(): AIRoomLecture {
    return (this.instance ??= new AIRoomLecture());
  }

  async _bootstrap(options: LectureOptions, mainWindow: MainWindow): Promise<void> {
    const config = (this._config = this._translateConfig(options));
    socketManager._bootstrap(config);
    signalPlayerManager._bootstrap({ ...config }, mainWindow);
    LectureUpdateBus._bootstrap(mainWindow);
    AISignalPlayer.getInstance()._bootstrap(config, mainWindow);
    this.containersDue = setTimeout(() => roomContainerManager._bootstrap({ config, mainWindow }), CONTAINERS_AFTER_MS);
  }

  /** The connection does not wait for the containers, since none of its signals are for them. */
  async _start(): Promise<void> {
    socketManager._start();
  }

  async _close(): Promise<void> {
    log.info('aiRoom close');
    clearTimeout(this.containersDue);
    this._config = null;
    socketManager._stop();
    signalPlayerManager._stop();
    const containersStopped = roomContainerManager._stop();
    AISignalPlayer.getInstance()._stop();
    LectureUpdateBus._stop();
    await containersStopped;
  }

  _translateConfig(options: LectureOptions): LectureConfig {
    return {
      ...defaults,
      ...options,
      sourceConfig: sourceManager.getSourceTypePathCache(options.liveRoomId as RoomId),
    };
  }
}
