// How the pages of one window keep in step: mirrored store actions, and a bus that all of them hear.
import { ClassroomBusKey, CrossPageEvent, type StoreSyncAction } from './events';
import { write, writeError } from './log';
import { emitEvent, onEvent } from './pageApi';
import { classroomStore } from './store/classroomStore';

type Message = { key?: string; data?: unknown } | null | undefined;

/** The sender's own store changes only if the sender subscribes to the action too. */
export const syncStoreAction = (key: StoreSyncAction, data?: unknown): void =>
  emitEvent(CrossPageEvent.listenToVuexChange, { key, data });

/** From now on, these actions are dispatched in this page whenever a page mirrors them. */
export function subscribeStoreSync(keys: StoreSyncAction | StoreSyncAction[], namespace?: string): void {
  async function dispatch(key: string, data: unknown): Promise<void> {
    try {
      await classroomStore.dispatch(namespace ? `${namespace}/${key}` : key, data);
      if (Array.isArray(keys)) write(`[cef-common]:【${key}】方法dispatch成功`);
    } catch (error) {
      writeError(`[cef-common]:【${key}】方法dispatch失败: `, error);
    }
  }
  try {
    onEvent<Message>(CrossPageEvent.listenToVuexChange, (message) => {
      const key = [keys].flat().find((one) => one === message?.key);
      if (key) void dispatch(key, message?.data);
    });
  } catch (error) {
    writeError('[cef-common]: [onVuexData error] ', error);
  }
}

/** Sends a result to the page that has asked for it. */
export const returnData = (actionName: string, data: unknown): void => emitEvent('OnReturnData', { data, actionName });

export const classroomBus = {
  $emit(key: ClassroomBusKey, data?: unknown): void {
    if (key === ClassroomBusKey.SHOW_MY_VIDEO) write(`[事件流触发] emit ${key}`);
    emitEvent(CrossPageEvent.listenToEventBusChange, { key, data });
  },

  /** Returns a function that stops listening. */
  $on<Data = unknown>(key: ClassroomBusKey, handler: (data: Data) => void): () => void {
    if (key === ClassroomBusKey.SHOW_MY_VIDEO) write(`[事件流监听] on ${key}`);
    return onEvent<Message>(CrossPageEvent.listenToEventBusChange, (message) => {
      if (message?.key === key) handler(message.data as Data);
    });
  },
};
