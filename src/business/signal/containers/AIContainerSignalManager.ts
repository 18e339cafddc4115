/*
 * Plays the signals of an AI class one by one: the caller passes an action with its resolved
 * signals, one of these is chosen, and it goes as a batch of one through the inherited handling
 * with its queue, hooks and retries.
 */
import { ContainerSignalManagerLog as log } from '@/logger';
import { IdGenerator } from '@/utils/IdGenerator';
import { BaseContainerSignalManager, CONTAINER_ID_PREFIX } from './BaseContainerSignalManager';
import { type AIAction, IAISignalAction, type ResolvedAction } from './types';

const consumeIds = new IdGenerator(CONTAINER_ID_PREFIX);

/** For AI classes. Their containers get only the signals that the room page asks for, one at a time. */
export class AIContainerSignalManager extends BaseContainerSignalManager {
  /**
   * An update that keeps failing is sent twice at most: the first attempt and one retry.
   */
  protected readonly CONTAINER_RETRY_MAX = 1;
  protected readonly isAIClass = 1;
  protected readonly consumeIds = consumeIds;

  handleAIAction(actionData: AIAction, data: ResolvedAction): void {
    log.info(' handleAIAction ', data);
    // Both branches end in `play`. The retry flag changes only what is logged.
    if (actionData.data?.retry) this.handleAIActionRetry(actionData, data);
    else this.play(actionData, data);
  }

  handleAIActionRetry(actionData: AIAction, data: ResolvedAction): void {
    log.info(` handleAIAction Retry : name=${data.name} isSend=${actionData.action === IAISignalAction.SEND}`);
    this.play(actionData, data);
  }

  protected logBatch(): void {}

  protected logBeforeHooks(results: readonly boolean[]): void {
    log.info('handleBeforeSignalConsume done', results);
    // One refusal is enough for the signal to be left out.
    if (results.includes(false)) log.info('handleBeforeSignalConsume can Next =', false, 'continue');
  }

  /**
   * Any action other than SEND plays the closing signal.
   */
  private play({ action }: AIAction, { signal, closeSignal }: ResolvedAction): void {
    this.handleSignalsWithFilter([action === IAISignalAction.SEND ? signal : closeSignal]);
  }
}
