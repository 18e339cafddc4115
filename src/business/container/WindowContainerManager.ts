import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import type { PageOfRoom } from '@/common/application/windows/room/RoomMessages';
import { CloseType, ContainerManagerIpcEvent } from '@/enum/baseContainer';
import { BrowserViewNameAlias } from '@/enum/container';
import { messageOf } from '@/utils/errors';
import { type ContainerManager, containerManager } from './ContainerManager';

export type ClosingWindow = Pick<MainWindow, 'onMainMessage' | 'send2Page' | 'setTopBrowserView'>;

export interface CloseRequest {
  /** The page's own number for the request. The answer repeats it. */
  cbKey: unknown;
  data: { name?: unknown; type?: unknown };
}

/** Resets or destroys containers when pages of a room window ask for it. */
export class WindowContainerManager {
  constructor(
    private readonly mainWindow: ClosingWindow,
    private readonly containers: ContainerManager = containerManager,
  ) {}

  /** Listens until the window closes or the returned function is called. */
  listen(): () => void {
    return this.mainWindow.onMainMessage((event, request, asker) =>
      event === ContainerManagerIpcEvent.ENSURE_CLOSE
        ? this.closeContainer(request as CloseRequest, asker as PageOfRoom)
        : undefined,
    );
  }

  async closeContainer({ cbKey, data: { name, type } }: CloseRequest, asker: PageOfRoom): Promise<void> {
    const container = this.containers.getContainerByName(name);
    if (!container) return this.sendReturn(asker, cbKey, '目标容器不存在');
    try {
      this.mainWindow.setTopBrowserView(BrowserViewNameAlias.ROOM);
      if (type === CloseType.RESET) await container.promisedReset();
      if (type === CloseType.DESTROY) {
        // An interaction whose package is still on its way must not open after this.
        if (!container.isAlive) container.dropSignals();
        await container.promisedDestroy();
      }
    } catch (error) {
      return this.sendReturn(asker, cbKey, messageOf(error));
    }
    this.sendReturn(asker, cbKey, '');
  }

  /** Answers only the page that has asked. If that page was in the destroyed container, nobody gets the answer. */
  private sendReturn(asker: PageOfRoom, cbKey: unknown, errstr: string): void {
    const answer = { cbKey, type: 'close', errno: errstr ? 1 : 0, errstr, data: '' };
    this.mainWindow.send2Page(ContainerManagerIpcEvent.RETURN, answer, asker);
  }
}
