import { LCSManager, type OlderConnection } from '@/business/long-socket/LCSManager';
import { LegacySignalManager } from '@/business/signal/LegacySignalManager';
import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import { EV2AppInitLog as log } from '@/logger';
import { errorJson } from '@/utils/errors';

type StartData = OlderConnection & { lessonID?: unknown };

/** A request of an older room page. */
export interface RealTimeRequest {
  type?: unknown;
  data?: unknown;
}

/** The live connection of older room pages, and the delivery of its signals. The pages bring the settings. */
export class RealTimeClient {
  private readonly signalManager = new LegacySignalManager();
  private readonly lcsManager = new LCSManager();

  _bootstrap(): void {
    this.lcsManager.on('message', (signals, options) => this.signalManager.onLCSMessage(signals, options));
  }

  /** `room` is missing if the room has closed or is closing. */
  handle({ type, data }: RealTimeRequest, room: MainWindow | undefined): void {
    try {
      if (type === 'start' && room) this.start(data as StartData, room);
      if (type === 'stop') this.stop();
    } catch (error) {
      log.error('realTimeClient error', errorJson(error));
    }
  }

  stop(): void {
    this.signalManager.stop();
    this.lcsManager.stop();
  }

  private start(data: StartData, room: MainWindow): void {
    const { scsConfig: _secret, ...config } = data;
    this.signalManager.start(config, room);
    this.lcsManager.start(data);
  }
}
