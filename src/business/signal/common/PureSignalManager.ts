import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import type { PageOfRoom } from '@/common/application/windows/room/RoomMessages';
import { TargetType } from '@/enum/ipc';
import { SignalManagerIpcEvent } from '@/enum/signal';
import { PureSignalLog as log } from '@/logger';
import { type NumberedSignal, SignalManager } from './SignalManager';

/** A page wants the signals with the number `cbKey`. Who the page is comes from the message bus, not from the page. */
interface Registration {
  cbKey: unknown;
}

/** Delivers signals to the pages of a room window that have registered for their numbers. */
export class PureSignalManager extends SignalManager {
  private readonly registeredBvIdsMap = new Map<unknown, PageOfRoom[]>();
  /** Registrations that were made before the last reset. */
  private readonly earlier = new WeakSet<PageOfRoom>();
  /** For each page that has registered, by its id: the function that stops watching it. */
  private readonly watched = new Map<number, () => void>();
  private mainWindow: MainWindow | undefined;
  private stopListening: (() => void) | undefined;

  constructor() {
    super('pure');
  }

  setMainWindow(mainWindow: MainWindow): void {
    this.mainWindow = mainWindow;
    this.removeAllSigno();
    for (const [number, pages] of this.registeredBvIdsMap) {
      if (pages.length > 0) this.addSigno(number);
      else this.registeredBvIdsMap.delete(number);
    }
    this.stopListening?.();
    this.stopListening = mainWindow.onMainMessage((event, data, sender) => {
      const page = sender as PageOfRoom;
      if (event === SignalManagerIpcEvent.REGISTER_EVENT) this.registerSignal(data as Registration, page);
      if (event === SignalManagerIpcEvent.UNREGISTER_EVENT) this.unregisterSignal(data as Registration, page);
    });
  }

  registerSignal({ cbKey }: Registration, page: PageOfRoom): void {
    // A text matches no signal. It would also keep the number itself off the list, so no page would get its signals.
    if (typeof cbKey !== 'number') return log.warn('registerSignal without a number', cbKey, page);
    const isReplaced = (other: PageOfRoom): boolean => other.sourceID === page.sourceID && this.earlier.has(other);
    const others = this.pagesOf(cbKey).filter((other) => !isReplaced(other));
    this.registeredBvIdsMap.set(cbKey, [...others, { ...page }]);
    this.addSigno(cbKey);
    this.watch(page);
  }

  unregisterSignal({ cbKey }: Registration, page: PageOfRoom): void {
    log.info('unregisterSignal', cbKey, page);
    const pages = this.pagesOf(cbKey);
    const at = pages.findIndex(({ sourceID }) => sourceID === page.sourceID);
    if (at >= 0) this.registeredBvIdsMap.set(cbKey, pages.toSpliced(at, 1));
  }

  handleSignals(signals: NumberedSignal[]): void {
    for (const data of signals) {
      for (const page of this.pagesOf(data.sig_no))
        this.mainWindow?.send2Page(SignalManagerIpcEvent.CALL_EVENT, { cbKey: data.sig_no, data }, page);
    }
  }

  /** Delivers signals that a developer has made up. @offered */
  sendSignalFromDev(signals: NumberedSignal[]): void {
    this.handleSignals(signals);
  }

  /**
   * Ends the lecture. Registrations stay as long as their page: the room's page may start another lecture, for which it
   * does not register again.
   */
  reset(): void {
    this.stopListening?.();
    this.stopListening = this.mainWindow = undefined;
    for (const page of [...this.registeredBvIdsMap.values()].flat()) {
      if (this.watched.has(page.sourceID)) this.earlier.add(page);
      else this.forget(page.sourceID);
    }
  }

  /**
   * Forgets a page's registrations when it is reloaded or closed. A reloaded page keeps its id, so it would get every
   * signal twice. A long class opens and closes many views, and signals must not cost more with each of them.
   */
  private watch({ sourceID: id, sourceContainer }: PageOfRoom): void {
    if (this.watched.has(id)) return;
    const { currentWindow, browserViewManager } = this.mainWindow ?? {};
    const page =
      sourceContainer === TargetType.BW ? currentWindow?.page : browserViewManager?.getBrowserViewWebContent({ id });
    if (!page) return;
    const stops = (['new-document', 'destroyed'] as const).map((event) => page.on(event, () => this.forget(id)));
    this.watched.set(id, () => stops.forEach((stop) => stop()));
  }

  private forget(id: number): void {
    this.watched.get(id)?.();
    this.watched.delete(id);
    for (const [number, pages] of this.registeredBvIdsMap) {
      const others = pages.filter(({ sourceID }) => sourceID !== id);
      this.registeredBvIdsMap.set(number, others);
    }
  }

  private pagesOf(number: unknown): PageOfRoom[] {
    return this.registeredBvIdsMap.get(number) ?? [];
  }
}
