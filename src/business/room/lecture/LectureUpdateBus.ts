import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import { type ILectureUpdateEventName, IpcLectureUpdateChannel } from '@/enum/lecture';
import { isObject } from '@/utils/kinds';

export interface LectureUpdate {
  event: ILectureUpdateEventName;
  data: unknown;
}

/** Messages come from pages: all that is certain is that they are records. */
type RendererListener = (message: { event?: unknown; data?: unknown }) => void;

/** Carries the events of a lecture between the main process and the view "room", in both directions. */
export class LectureActionBus {
  private static instance: LectureActionBus | undefined;

  private mainWindow: MainWindow | undefined;
  private listenRenderer: RendererListener[] = [];
  private stopListening: (() => void) | undefined;

  static getInstance(): LectureActionBus {
    return (this.instance ??= new LectureActionBus());
  }

  _bootstrap(mainWindow: MainWindow): void {
    this.mainWindow = mainWindow;
    this.stopListening?.();
    this.stopListening = mainWindow.onMainMessage((event, message) => {
      if (event !== IpcLectureUpdateChannel.RENDERTOMAIN || !isObject(message)) return;
      for (const listener of this.listenRenderer) listener(message);
    });
  }

  /** While no lecture runs, the message is dropped. */
  dispatchToRenderer(message: LectureUpdate): void {
    this.mainWindow?.send2RoomRenderer(IpcLectureUpdateChannel.MAINTORENDER, message);
  }

  /** The listener stays until the lecture ends. It may be added before the lecture begins. */
  listenRendererAction(listener: RendererListener): void {
    this.listenRenderer.push(listener);
  }

  _stop(): void {
    this.stopListening?.();
    this.stopListening = this.mainWindow = undefined;
    this.listenRenderer = [];
  }
}

export const LectureUpdateBus = LectureActionBus.getInstance();
