import { BrowserViewNameAlias, CatchStatus } from '@/enum/container';
import { TargetType } from '@/enum/ipc';
import { BwmLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { eventHub } from '@/utils/events';
import type { MessageInfo, MessageTarget } from '../views/types';
import { tellWholePage } from '../wholePage';
import { RoomViews } from './RoomViews';

type MainListener = (event: string, data: unknown, extInfo: unknown) => unknown;

/** A page of the room, as the `extInfo` of its messages names it. */
export interface PageOfRoom {
  sourceContainer: string;
  sourceID: number;
}

/** Messages between the main process, the page of the room window and the pages of its views. */
export abstract class RoomMessages extends RoomViews {
  protected mainProcessListener: MainListener[] = [];

  /** Stays until the room closes, or until the function is called that this answers. */
  onMainMessage(listener: MainListener): () => void {
    this.mainProcessListener.push(listener);
    return () => void (this.mainProcessListener = this.mainProcessListener.filter((other) => other !== listener));
  }

  /** To the room's listeners and then to all who listen on the main bus; to nobody while the room has no listener. */
  send2MainProcess(event: string, data: unknown, extInfo?: unknown): void {
    if (this.mainProcessListener.length === 0) return;
    const receivers = this.mainProcessListener.map((listener) => () => listener.call(this, event, data, extInfo));
    // One that fails keeps the message from none of the others.
    for (const receive of [...receivers, () => eventHub.emit(event, data, extInfo)]) {
      void (async () => receive())().catch((error: unknown) => {
        BwmLog.error(`给主进程发送消息_异常_:${errorJson(error)}`);
        this.monitorLog(false, CatchStatus.DOING, `send2MainProcess:${errorJson(error)}`);
      });
    }
  }

  send2RoomRenderer(channel: string, data: unknown): void {
    this.browserViewManager?.getBrowserViewWebContent({ name: BrowserViewNameAlias.ROOM })?.send(channel, data);
  }

  /** To the window's own page, its frames included. */
  send2BWRenderProcess(event: string, data: unknown, extInfo?: unknown): void {
    if (this.currentWindow) tellWholePage(this.currentWindow.page, event, data, extInfo);
  }

  /** To this page alone, the window's own or a view's; to nobody when it is gone. */
  send2Page(event: string, data: unknown, { sourceContainer, sourceID }: PageOfRoom): void {
    if (sourceContainer === TargetType.BW) {
      this.send2BWRenderProcess(event, data, { targetId: sourceID, targetType: sourceContainer });
    } else if (this.browserViewManager?.getNameById(sourceID)) {
      this.send2RenderProcess(event, data, { targetId: sourceID });
    }
  }

  /** To one view, by its name or id; to all of them when the target leads to no name. */
  send2RenderProcess(event: string, data: unknown, target: string | MessageTarget): void {
    const name =
      typeof target === 'string'
        ? target
        : (target.targetId && this.manager.getNameById(target.targetId)) || target.targetName;
    const extInfo: MessageInfo = { targetName: name, sourceID: -1, sourceContainer: TargetType.MAINPROCESS };
    this.manager.send2BrowserViewMessage(event, data, extInfo, { targetName: name });
  }
}
