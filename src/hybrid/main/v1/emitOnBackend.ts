import { mayCall } from '@/common/application/mayCall';
import type { ExtraInformation, PageBus } from '@/common/system/file-manager';
import { host, type HostWindow, type Sender } from '@/shell';
import { IpcLog } from '@/logger';
import { type EmitMessage, eventsV1, otherEvent, PAGE_BUS } from '../../sharedIPC/v1/pageBus';
import { areGood } from '../serve';

type Listener = Parameters<PageBus['onMainMessage']>[0];

/**
 * The main process's end of the event bus. It hears the pages of all windows, and answers only the window that it is
 * bound to. There must be only one in the process: with two, every request would be carried out twice.
 */
export class KCefClientEmitOnBackend implements PageBus {
  readonly mainProcessListener: Listener[] = [];

  constructor(private currentWindow: HostWindow) {
    host.messages.on(PAGE_BUS, (sender, message) => {
      if (isAllowed(sender, message as EmitMessage)) this.emitOnHandle(sender.window, message as EmitMessage);
    });
  }

  setWindow(window: HostWindow): void {
    this.currentWindow = window;
  }

  /** @offered */
  getWindow(): HostWindow {
    return this.currentWindow;
  }

  onMainMessage(listener: Listener): void {
    this.mainProcessListener.push(listener);
  }

  /** Drops messages that are not for the main process. */
  emitOnHandle(_window: HostWindow, { eventName, data, options }: EmitMessage): void {
    if (options.targetType !== 'mainProcess' && options.targetName !== 'mainProcess') return;
    const { _sourceContainer: sourceContainer, _sourceID: sourceID } = options;
    this.send2MainProcess(eventName, data, { sourceContainer, sourceID });
  }

  send2MainProcess(eventName: string, data: unknown, extInfo: ExtraInformation): void {
    for (const listener of this.mainProcessListener) {
      // A listener that fails, now or later, does not affect the others.
      Promise.resolve()
        .then(() => listener(eventName, data, extInfo))
        .catch((error: unknown) => IpcLog.error(eventName, error));
    }
  }

  send2RenderProcess(eventName: string, data: unknown, extInfo: object): void {
    if (!this.currentWindow.isDestroyed()) this.currentWindow.page.send(eventName, data, extInfo);
  }
}

function isAllowed(sender: Sender, { eventName, data }: EmitMessage): boolean {
  const entry = Object.hasOwn(eventsV1, eventName) ? eventsV1[eventName] : otherEvent;
  return mayCall(eventName, sender, entry) && areGood(eventName, [data], entry.args);
}
