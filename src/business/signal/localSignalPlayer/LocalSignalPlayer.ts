import type { PageOfRoom } from '@/common/application/windows/room/RoomMessages';
import { SignalPlayerIpcEvent } from '@/enum/signal';
import { LocalSignalLog as log } from '@/logger';
import { handleIgnoreSignal, type IgnoreRule, isIgnored } from '../common/ignoreRules';
import { SignalPlayer } from '../common/SignalPlayer';
import type { SignalRecord } from '../types';
import { SignalStore } from './SignalStore';

/** Plays the signal file of a recorded lesson. When the pupil goes back, the same signals are played again. */
export class LocalSignalPlayer extends SignalPlayer {
  private signalStore = new SignalStore();
  private readonly ignoreRules: IgnoreRule[] = [];

  init(filePath: string): void {
    this.signalStore = SignalStore.read(filePath);
    this.listenToPages();
  }

  addIgnoreRule(rules: IgnoreRule | IgnoreRule[]): void {
    this.ignoreRules.push(...[rules].flat());
  }

  sendAllSingalToBv(page: PageOfRoom): void {
    const all = this.signalStore.getAllSignals().filter(({ data }) => !isIgnored(this.ignoreRules, data));
    this.mainWindow.send2Page(SignalPlayerIpcEvent.RETURN_DATA, all, page);
  }

  override stop(): void {
    super.stop();
    this.signalStore.clear();
  }

  protected between(from: number, to: number): SignalRecord[] {
    const found = this.signalStore.getSignalsByTimeRange(from, to);
    // Pages report their position many times a second. Most reports find no signal and must not fill the log.
    if (found.length > 0) log.info('UPDATE: ', from, to, found);
    return handleIgnoreSignal(this.ignoreRules, found);
  }

  protected hear(event: string, _data: unknown, sender: PageOfRoom): void {
    if (event === SignalPlayerIpcEvent.GET_DATA) this.sendAllSingalToBv(sender);
  }
}
