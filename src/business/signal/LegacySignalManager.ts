import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import { SOCKET_CHANNEL } from '@/config/businessConfig';
import { commonData } from '@/data/commonData';
import { SignalSetupLog as log } from '@/logger';
import { admit, dropSignalListeners } from './common/admit';
import { PureSignalManager } from './common/PureSignalManager';
import { type Addressee, type SignalFilter, signalFilter, signalsOf } from './common/SignalFilter';

/** Delivers signals for older room pages, which open the connection themselves. Containers get no signals here. */
export class LegacySignalManager {
  private readonly pureSignalManager = new PureSignalManager();
  private addressee: Addressee = {};

  constructor(private readonly filter: SignalFilter = signalFilter) {}

  /** `lessonID` must be a number: a text matches no lesson. A second start keeps what pages have registered for. */
  start(config: { lessonID?: unknown }, mainWindow: MainWindow): void {
    const liveRoomId = commonData.getLiveRoomId();
    log.info('setupNoLive', config, liveRoomId);
    this.addressee = { configLessonId: config.lessonID, configLiveRoomId: liveRoomId };
    this.pureSignalManager.setMainWindow(mainWindow);
  }

  onLCSMessage(batch: unknown, { channel, immediate }: { channel?: SOCKET_CHANNEL; immediate?: boolean } = {}): void {
    const all = signalsOf(batch);
    if (all.length === 0) return;
    const signals = admit(this.filter, this.addressee, all, channel);
    if (channel !== SOCKET_CHANNEL.NORMAL && !immediate) return;
    this.pureSignalManager.handleSignalsWithFilter(this.filter._filterMsgId(signals), channel);
  }

  stop(): void {
    this.pureSignalManager.reset();
    dropSignalListeners();
    this.filter._stop();
  }
}
