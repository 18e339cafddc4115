import { mayCall } from '@/common/application/mayCall';
import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import { host, type HostMessages, type Sender } from '@/shell';
import { JsApiLog } from '@/logger';
import { type MessageNameV2, messagesV2 } from '../../sharedIPC/v2/messages';
import type { RequestV2 } from '../../sharedIPC/v2/request';
import { type RequestNameV2, requestsV2 } from '../../sharedIPC/v2/requests';
import { InjectToV2Main } from '../preDownload';
import { areGood } from '../serve';
import { handlersV2 } from './handlers';
import { relayDialogClicks } from './handlers/nativeUI';
import { listenersV2 } from './listeners';
import { failure } from './reply';
import type { HandlersV2, ListenersV2, Room } from './types';

type Handler = (event: Sender, room: Room, argument: never) => unknown;

/** Returns why the contract refuses this call, or nothing if it does not. The reason is logged as well. */
function refusalOf(name: string, sender: Sender, args: unknown[], row: RequestV2): string | undefined {
  if (!mayCall(name, sender, row)) return 'refused';
  return areGood(name, args, row.argument ? [row.argument] : []) ? undefined : 'wrong arguments';
}

/**
 * The channels on which pages of the second generation ask. Whichever page asks, its handler gets the window of the
 * current room. A closed room counts as current until the next one has its window.
 */
export class ActionRegistry {
  private readonly requests = new Set<string>();
  private readonly listeners = new Set<string>();
  private mainWindow: Room;

  constructor(private readonly messages: HostMessages = host.messages) {}

  get requestTable(): HandlersV2 {
    return handlersV2;
  }

  get messageTable(): ListenersV2 {
    return listenersV2;
  }

  /** Call it once for each process, before the first room window exists. */
  init(): void {
    for (const name of Object.keys(this.requestTable) as RequestNameV2[]) this.register(name, this.requestTable[name]);
    for (const name of Object.keys(this.messageTable) as MessageNameV2[]) {
      this.registerOn(name, this.messageTable[name]);
    }
    InjectToV2Main();
    relayDialogClicks();
  }

  setMainWindow(mainWindow: MainWindow): void {
    this.mainWindow = mainWindow;
  }

  register(channelName: RequestNameV2, handle: Handler): void {
    if (this.requests.has(channelName)) throw new Error(`ipc channel 已注册，channelName:${channelName}`);
    this.messages.handle(channelName, (sender, ...args) => {
      JsApiLog.debug(`JsApi CALL: ${channelName}`);
      const refusal = refusalOf(channelName, sender, args, requestsV2[channelName]);
      if (refusal) return failure(channelName, args[0], refusal);
      return handle(sender, this.mainWindow, args[0] as never);
    });
    this.requests.add(channelName);
  }

  registerOn(channelName: MessageNameV2, handle: Handler): void {
    if (this.listeners.has(channelName)) throw new Error(`ipc channel 已注册，channelOnceName:${channelName}`);
    this.messages.on(channelName, (sender, ...args) => {
      JsApiLog.debug(`JsApi CALL: ${channelName}`);
      if (refusalOf(channelName, sender, args, messagesV2[channelName])) return;
      // The process logs a failure, and the page hears nothing.
      void (async () => handle(sender, this.mainWindow, args[0] as never))();
    });
    this.listeners.add(channelName);
  }
}

export const ActionManager = new ActionRegistry();
