import { PC_STAGE_ENUM } from '@/config/businessConfig';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { PCStageLog } from '@/logger';
import { eventHub } from '@/utils/events';

type StageListener = (stage: string, options?: unknown) => unknown;

let listeners: StageListener[] = [];

/** Changes the stage of the class and tells all listeners. Pages may use stages that the client does not know. */
export async function PCStageSwitch(stage: string, options?: unknown): Promise<void> {
  PCStageLog.info('PCStageSwitch', stage);
  if (stage === memoryData.get(MemoryKey.PCStage)) {
    PCStageLog.info('PCStageSwitch equal');
    return;
  }
  memoryData.set(MemoryKey.PCStage, stage);
  eventHub.emit(`PC_STAGE_${stage}`, options);
  for (const listener of listeners) listener(stage, options);
}

/** The listener stays until `clearListener`, or until the returned function is called. */
export function onPCStageChange(listener: StageListener, _type?: string): () => void {
  listeners = [...listeners, listener];
  return () => void (listeners = listeners.filter((other) => other !== listener));
}

export const getNowStage = (): string => memoryData.get(MemoryKey.PCStage) ?? PC_STAGE_ENUM.LAUNCH_PAGE;

export function clearListener(): void {
  listeners = [];
  PCStageLog.info('onPCStageChange clear listener');
}

export default { PCStageSwitch, onPCStageChange, getNowStage, clearListener, PC_STAGE_ENUM };
