/*
 * Handles the signals of classes that are not AI classes: the inherited handling does the work,
 * while this class sets the retry limit and the log lines and finds the container or its
 * description by signal number.
 */
import type { Container } from '@/business/container/Container';
import { ContainerSignalManagerLog as log } from '@/logger';
import { IdGenerator } from '@/utils/IdGenerator';
import type { NumberedSignal } from '../common/SignalManager';
import { BaseContainerSignalManager, CONTAINER_ID_PREFIX } from './BaseContainerSignalManager';
import type { ContainerDescription } from './types';

const consumeIds = new IdGenerator(CONTAINER_ID_PREFIX);

/** For live and recorded classes. Their containers get all signals of the router that they have registered for. */
export class ContainerSignalManager extends BaseContainerSignalManager {
  /**
   * An update that keeps failing is sent up to four times: the first attempt and three retries.
   */
  protected readonly CONTAINER_RETRY_MAX = 3;
  protected readonly isAIClass = 0;
  protected readonly consumeIds = consumeIds;

  /** @offered */
  getContainerBySigno(signalNo: unknown): Container | undefined {
    return this.registry.getContainerByName(this.getContainerNameBySigno(signalNo)?.name);
  }

  /** @offered */
  getContainerNameBySigno(signalNo: unknown): ContainerDescription | undefined {
    return this.signalContainerMap.get(Number(signalNo));
  }

  protected logBatch(signals: readonly NumberedSignal[]): void {
    // The batch can be empty here, since excluded signals have already been taken out.
    if (signals.length > 0) log.info('handleSignals !!!', signals.map(({ sig_no }) => sig_no).join());
  }

  protected logBeforeHooks(results: readonly boolean[]): void {
    log.info('handleBeforeSignalConsume can Next =', results.every(Boolean));
  }
}
