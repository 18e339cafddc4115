import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import { TargetType } from '@/enum/ipc';
import { SignalManagerIpcEvent } from '@/enum/signal';
import { PureSignalLog as log } from '@/logger';
import { type NumberedSignal, SignalManager } from './SignalManager';

/** A page wants the signals of the number `cbKey`. */
export interface Registration {
  cbKey: unknown;
  containerID: number;
  containerType: string;
}

/** Delivers signals to the pages of a room window that have registered for their numbers. */
export class PureSignalManager extends SignalManager {
  private readonly registeredBvIdsMap = new Map<unknown, Registration[]>();
  /** By the id of each page that has registered: what ends the watch over it. */
  private readonly watched = new Map<number, () => void>();
  private mainWindow: MainWindow | undefined;
  private stopListening: (() => void) | undefined;

  constructor() {
    super('pure');
  }

  setMainWindow(mainWindow: MainWindow): void {
    this.mainWindow = mainWindow;
    this.stopListening?.();
    this.stopListening = mainWindow.onMainMessage((event, data) => {
      if (event === SignalManagerIpcEvent.REGISTER_EVENT) this.registerSignal(data as Registration);
      if (event === SignalManagerIpcEvent.UNREGISTER_EVENT) this.unregisterSignal(data as Registration);
    });
  }

  registerSignal(registration: Registration): void {
    const { cbKey } = registration;
    this.registeredBvIdsMap.set(cbKey, [...this.registrationsOf(cbKey), registration]);
    this.addSigno(cbKey);
    this.watchPage(registration);
  }

  unregisterSignal({ cbKey, containerID, containerType }: Registration): void {
    log.info('unregisterSignal', cbKey, containerType, containerID);
    const all = this.registrationsOf(cbKey);
    const at = all.findIndex((one) => one.containerID === containerID && one.containerType === containerType);
    if (at >= 0) this.registeredBvIdsMap.set(cbKey, all.toSpliced(at, 1));
  }

  handleSignals(signals: NumberedSignal[]): void {
    for (const data of signals) {
      for (const { containerID, containerType } of this.registrationsOf(data.sig_no)) {
        const page = { sourceID: containerID, sourceContainer: containerType };
        this.mainWindow?.send2Page(SignalManagerIpcEvent.CALL_EVENT, { cbKey: data.sig_no, data }, page);
      }
    }
  }

  reset(): void {
    this.stopListening?.();
    this.stopListening = this.mainWindow = undefined;
    for (const stop of this.watched.values()) stop();
    this.watched.clear();
    this.registeredBvIdsMap.clear();
    this.removeAllSigno();
  }

  /** A page keeps its id when it is loaded anew: with its earlier registrations it would get every signal twice. */
  private watchPage({ containerID: id, containerType }: Registration): void {
    if (this.watched.has(id)) return;
    const { currentWindow, browserViewManager } = this.mainWindow ?? {};
    const page =
      containerType === TargetType.BW ? currentWindow?.page : browserViewManager?.getBrowserViewWebContent({ id });
    if (page)
      this.watched.set(
        id,
        page.on('new-document', () => this.forgetPage(id)),
      );
  }

  private forgetPage(id: number): void {
    for (const [number, all] of this.registeredBvIdsMap) {
      const others = all.filter(({ containerID }) => containerID !== id);
      this.registeredBvIdsMap.set(number, others);
    }
  }

  private registrationsOf(number: unknown): Registration[] {
    return this.registeredBvIdsMap.get(number) ?? [];
  }
}
