import { mayCall } from '@/common/application/mayCall';
import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import { host, type HostMessages, type Sender } from '@/shell';
import type { Refusal } from '../../sharedIPC/contract';
import { BUS, busEntry, type EmitMessage } from '../../sharedIPC/v2/bus';
import { areGood } from '../serve';
import { openRoom } from './reply';
import { route } from './router';
import type { Room } from './types';

type Handler = (event: Sender, room: Room, message: EmitMessage) => void;

/** Events have no answers, except for a page that gives a callback and waits. */
function refuse(sender: Sender, { options: { _callback } }: EmitMessage): void {
  if (_callback) sender.reply(_callback.channel, { errNo: 1, errMsg: 'refused' } satisfies Refusal);
}

/** The event bus of the rooms. It is made with the first online room, and each later online room is handed to it. */
export class IpcManager {
  private readonly listeners = new Set<string>();
  private mainWindow: Room;

  constructor(private readonly messages: HostMessages = host.messages) {
    for (const [name, handle] of Object.entries(this.table)) this.registerOn(name, handle);
  }

  get table(): Record<typeof BUS, Handler> {
    return { [BUS]: (event, room, message) => route(event, openRoom(room), message) };
  }

  setMainWindow(mainWindow: MainWindow): void {
    this.mainWindow = mainWindow;
  }

  getMainWindow(): Room {
    return this.mainWindow;
  }

  registerOn(channelName: string, handle: Handler): void {
    if (this.listeners.has(channelName)) throw new Error(`ipc channel 已注册，channelOnceName:${channelName}`);
    this.messages.on(channelName, (sender, message) => {
      if (!areGood(channelName, [message], busEntry.args)) return;
      if (mayCall(channelName, sender, busEntry)) handle(sender, this.getMainWindow(), message as EmitMessage);
      else refuse(sender, message as EmitMessage);
    });
    this.listeners.add(channelName);
  }
}
