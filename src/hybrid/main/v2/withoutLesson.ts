// Pages may ask for the signals of a recorded or AI lesson, or have a container closed, in any class. Where no such lesson
// runs, they hear that there is nothing.
import { type CloseRequest, signalContainerManager, WindowContainerManager } from '@/business/container';
import { AISignalPlayer } from '@/business/room/airoom';
import { signalPlayerManager } from '@/business/signal';
import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import type { PageOfRoom } from '@/common/application/windows/room/RoomMessages';
import { ContainerManagerIpcEvent } from '@/enum/baseContainer';
import { AISignalPlayerIpcEvent as Ai, SignalPlayerIpcEvent } from '@/enum/signal';

const withoutAiLesson: Readonly<Record<string, unknown>> = {
  [Ai.AI_GET_SIGNALIST]: [],
  [Ai.AI_GET_ROOM_CONTAINER]: [],
  [Ai.AI_GET_VIDEO_THUMBNAIL]: {},
  [Ai.AI_PLAY_ACTION]: { status: 1, errmsg: 'no AI lesson is running' },
};

export function answerWithoutLesson(room: MainWindow, event: string, data: unknown, asker: PageOfRoom): void {
  if (event === SignalPlayerIpcEvent.GET_DATA && !signalPlayerManager.hasLocalPlayer()) {
    room.send2Page(SignalPlayerIpcEvent.RETURN_DATA, [], asker);
  }
  if (event === ContainerManagerIpcEvent.ENSURE_CLOSE && !signalContainerManager.isIn(room)) {
    void new WindowContainerManager(room).closeContainer(data as CloseRequest, asker);
  }
  if (Object.hasOwn(withoutAiLesson, event) && !AISignalPlayer.getInstance().isRunning()) {
    const key = (data as { key?: unknown } | null | undefined)?.key;
    room.send2Page(Ai.RETURN_DATA, { type: event, data: withoutAiLesson[event], key }, asker);
  }
}
