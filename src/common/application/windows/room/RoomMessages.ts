import { BrowserViewNameAlias, CatchStatus } from '@/enum/container';
import { TargetType } from '@/enum/ipc';
import { BwmLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { eventHub } from '@/utils/events';
import type { MessageInfo, MessageTarget } from '../views/types';
import { tellWholePage } from '../wholePage';
import type MainWindow from './MainWindowManager';

export type MainListener = (event: string, data: unknown, extInfo: unknown) => unknown;

/** A page of the room, as the `extInfo` of its messages names it. */
export interface PageOfRoom {
  sourceContainer: string;
  sourceID: number;
}

/** Messages between the main process, the page of the room window and the pages of its views. */
export class RoomMessages {
  private mainProcessListener: MainListener[] = [];

  constructor(private readonly room: Pick<MainWindow, 'currentWindow' | 'browserViewManager' | 'monitorLog'>) {}

  /** The listener stays until the room closes, or until the returned function is called. */
  onMainMessage(listener: MainListener): () => void {
    this.mainProcessListener.push(listener);
    return () => void (this.mainProcessListener = this.mainProcessListener.filter((other) => other !== listener));
  }

  forgetListeners(): void {
    this.mainProcessListener = [];
  }

  /** Sends to the room's listeners and then to the main bus. If the room has no listener, nobody gets the message. */
  send2MainProcess(event: string, data: unknown, extInfo?: unknown): void {
    if (this.mainProcessListener.length === 0) return;
    const receivers = this.mainProcessListener.map((listener) => () => listener.call(this.room, event, data, extInfo));
    // A listener that fails does not keep the message from the others.
    for (const receive of [...receivers, () => eventHub.emit(event, data, extInfo)]) {
      void (async () => receive())().catch((error: unknown) => {
        BwmLog.error(`给主进程发送消息_异常_:${errorJson(error)}`);
        this.room.monitorLog(false, CatchStatus.DOING, `send2MainProcess:${errorJson(error)}`);
      });
    }
  }

  send2RoomRenderer(channel: string, data: unknown): void {
    this.room.browserViewManager?.getBrowserViewWebContent({ name: BrowserViewNameAlias.ROOM })?.send(channel, data);
  }

  /** Sends to the window's own page, its frames included. */
  send2BWRenderProcess(event: string, data: unknown, extInfo?: unknown): void {
    if (this.room.currentWindow) tellWholePage(this.room.currentWindow.page, event, data, extInfo);
  }

  /** Sends to this page alone, the window's own or a view's. Once the page is gone, nobody gets the message. */
  send2Page(event: string, data: unknown, { sourceContainer, sourceID }: PageOfRoom): void {
    if (sourceContainer === TargetType.BW) {
      this.send2BWRenderProcess(event, data, { targetId: sourceID, targetType: sourceContainer });
    } else if (this.room.browserViewManager?.getNameById(sourceID)) {
      this.send2RenderProcess(event, data, { targetId: sourceID });
    }
  }

  /** Sends to one view, by its name or id. If the target leads to no name, all views get the message. */
  send2RenderProcess(event: string, data: unknown, target: string | MessageTarget): void {
    const manager = this.room.browserViewManager;
    if (!manager) throw new Error('the room has no window');
    const name =
      typeof target === 'string'
        ? target
        : (target.targetId && manager.getNameById(target.targetId)) || target.targetName;
    const extInfo: MessageInfo = { targetName: name, sourceID: -1, sourceContainer: TargetType.MAINPROCESS };
    manager.send2BrowserViewMessage(event, data, extInfo, { targetName: name });
  }
}
