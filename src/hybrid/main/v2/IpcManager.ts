import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import { host, type HostMessages, type Sender } from '@/host/shell';

type Handler = (event: Sender, room: MainWindow | undefined, message: unknown) => unknown;

/** The event bus of the rooms. The process has one, made with its first online room; each such room is handed to it. */
export class IpcManager {
  private readonly listeners = new Set<string>();
  private mainWindow: MainWindow | undefined;

  constructor(private readonly messages: HostMessages = host.messages) {}

  setMainWindow(mainWindow: MainWindow): void {
    this.mainWindow = mainWindow;
  }

  getMainWindow(): MainWindow | undefined {
    return this.mainWindow;
  }

  registerOn(channelName: string, handle: Handler): void {
    if (this.listeners.has(channelName)) throw new Error(`ipc channel 已注册，channelOnceName:${channelName}`);
    this.messages.on(channelName, (sender, message) => void handle(sender, this.getMainWindow(), message));
    this.listeners.add(channelName);
  }
}
