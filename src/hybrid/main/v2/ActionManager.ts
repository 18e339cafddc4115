import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import { host, type HostMessages, type Sender } from '@/host/shell';
import { JsApiLog } from '@/logger';

type Handler = (event: Sender, room: MainWindow | undefined, ...args: unknown[]) => unknown;

/**
 * The channels on which pages of the second generation ask. Whatever page asks, its handler gets the room window that is
 * open now; a closed one stays until the next room has its own.
 */
export class ActionRegistry {
  private readonly requests = new Set<string>();
  private readonly listeners = new Set<string>();
  private mainWindow: MainWindow | undefined;

  constructor(private readonly messages: HostMessages = host.messages) {}

  /** Once for each process, before the first room window is there. */
  init(): void {}

  setMainWindow(mainWindow: MainWindow): void {
    this.mainWindow = mainWindow;
  }

  register(channelName: string, handle: Handler): void {
    if (this.requests.has(channelName)) throw new Error(`ipc channel 已注册，channelName:${channelName}`);
    this.messages.handle(channelName, (sender, ...args) => {
      JsApiLog.debug(`JsApi CALL: ${channelName}`);
      return handle(sender, this.mainWindow, ...args);
    });
    this.requests.add(channelName);
  }

  registerOn(channelName: string, handle: Handler): void {
    if (this.listeners.has(channelName)) throw new Error(`ipc channel 已注册，channelOnceName:${channelName}`);
    this.messages.on(channelName, (sender, ...args) => {
      JsApiLog.debug(`JsApi CALL: ${channelName}`);
      void (async () => handle(sender, this.mainWindow, ...args))();
    });
    this.listeners.add(channelName);
  }
}

export const ActionManager = new ActionRegistry();
