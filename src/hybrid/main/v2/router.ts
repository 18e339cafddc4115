/*
 * Delivers an event that a page emits to the main process, to the room's window, to its views, or
 * to window and views together. route identifies the sender, receiversOf chooses the receivers
 * from the options and the kind of sender, and the switch does the sending. Events for the main
 * process must first pass two checks, and some lesson requests get an empty answer on the way when
 * no lesson is running. route returns no answer of its own; pages hear back through messages.
 */
import { signalContainerManager } from '@/business/container/SignalContainerManager';
import { type CloseRequest, WindowContainerManager } from '@/business/container/WindowContainerManager';
import { AISignalPlayer } from '@/business/room/airoom/AISignalPlayer';
import { signalPlayerManager } from '@/business/signal/SignalPlayerManager';
import { mayCall } from '@/common/application/mayCall';
import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import type { PageOfRoom } from '@/common/application/windows/room/RoomMessages';
import { ContainerManagerIpcEvent } from '@/enum/baseContainer';
import { BrowserViewNameAlias } from '@/enum/container';
import { TargetName, TargetType } from '@/enum/ipc';
import { AISignalPlayerIpcEvent as Ai, SignalPlayerIpcEvent } from '@/enum/signal';
import type { Sender } from '@/shell';
import { IPCManagerLog as log } from '@/logger';
import { messageOf } from '@/utils/errors';
import { type EmitMessage, type ExtInfo, mainEventsV2, otherMainEvent } from '../../sharedIPC/v2/bus';
import { areGood } from '../serve';

/** The browser knows the sender, so what the message says about it does not count. */
const senderOf = ({ page, window }: Sender): Omit<ExtInfo, '_callback'> => ({
  sourceContainer: page === window.page ? TargetType.BW : TargetType.BV,
  sourceID: page.id,
});

/**
 * 'all' means the window and the views. 'nobody' drops the event silently.
 */
type Receivers = 'main process' | 'all' | 'window' | 'views' | 'nobody';

/** The first rule that holds decides. */
function receiversOf({ targetName, targetType, targetId }: EmitMessage['options'], isWindow: boolean): Receivers {
  // This comes first, so a main process target wins even if the options also name a view or give
  // an id.
  if (targetType === TargetType.MAINPROCESS || targetName === TargetName.MAINPROCESS) return 'main process';
  // With no target at all, an event from a view goes to everyone, while one from the window's own
  // page goes only to the window.
  if (!targetName && !targetType && !targetId) return isWindow ? 'window' : 'all';
  if (targetType === TargetType.BW || targetName === TargetName.PARENT) return 'window';
  // 'nobody' is left for a target type that none of the rules know, given without a name or an id.
  return targetName || targetType === TargetType.BV || targetId ? 'views' : 'nobody';
}

/**
 * The keys also decide which events get an empty answer. Each value keeps the kind of its request:
 * lists stay lists, and playing an action reports an error status.
 */
const withoutAiLesson: Readonly<Record<string, unknown>> = {
  [Ai.AI_GET_SIGNALIST]: [],
  [Ai.AI_GET_ROOM_CONTAINER]: [],
  [Ai.AI_GET_VIDEO_THUMBNAIL]: {},
  [Ai.AI_PLAY_ACTION]: { status: 1, errmsg: 'no AI lesson is running' },
};

/**
 * In any class, pages may ask for the signals of a recorded or AI lesson, or have a container closed. When no such
 * lesson runs, this tells them that there is nothing.
 */
function answerWithoutLesson(room: MainWindow, event: string, data: unknown, asker: PageOfRoom): void {
  if (event === SignalPlayerIpcEvent.GET_DATA && !signalPlayerManager.hasLocalPlayer()) {
    room.send2Page(SignalPlayerIpcEvent.RETURN_DATA, [], asker);
  }
  if (event === ContainerManagerIpcEvent.ENSURE_CLOSE && !signalContainerManager.isIn(room)) {
    void new WindowContainerManager(room).closeContainer(data as CloseRequest, asker);
  }
  // Object.hasOwn keeps inherited names such as toString from counting as a request.
  if (Object.hasOwn(withoutAiLesson, event) && !AISignalPlayer.getInstance().isRunning()) {
    // The key goes back with the answer, so the page can tell which request it belongs to. Missing
    // data gives an undefined key.
    const key = (data as { key?: unknown } | null | undefined)?.key;
    room.send2Page(Ai.RETURN_DATA, { type: event, data: withoutAiLesson[event], key }, asker);
  }
}

/** Takes an event of a page to its receivers in the open room. */
export function route(sender: Sender, room: MainWindow, { eventName, data, options }: EmitMessage): void {
  const source = senderOf(sender);
  // _callback is left out altogether when the page gave none, rather than set to undefined.
  const extInfo: ExtInfo = { ...source, ...(options._callback && { _callback: options._callback }) };
  const { targetId } = options;
  // receiversOf gets the options as sent, so this translated name matters only for the lookup
  // among views.
  const targetName = options.targetName === 'ROOM' ? BrowserViewNameAlias.ROOM : options.targetName;
  const toViews = (target = {}): void =>
    room.browserViewManager?.send2BrowserViewMessage(eventName, data, { ...extInfo }, target);

  switch (receiversOf(options, source.sourceContainer === TargetType.BW)) {
    case 'main process': {
      // An event name without an entry of its own is held to the rules of otherMainEvent.
      const entry = Object.hasOwn(mainEventsV2, eventName) ? mainEventsV2[eventName] : otherMainEvent;
      // An event that fails either check is dropped here, before anything is sent.
      if (!mayCall(eventName, sender, entry) || !areGood(eventName, [data], entry.args)) return;
      log.debug('给主进程发送', eventName, data);
      // This does not replace the delivery: the main process gets the event afterwards in any
      // case.
      answerWithoutLesson(room, eventName, data, source);
      return room.send2MainProcess(eventName, data, extInfo);
    }
    case 'all':
      log.debug('发送给所有消息', eventName, data);
      toViews();
      // The views have been served by now, so an error from the window is only logged. In the
      // 'window' case the same error reaches the caller.
      try {
        return room.send2BWRenderProcess(eventName, data, extInfo);
      } catch (error) {
        return log.error('发送给所有消息 error:', messageOf(error), data);
      }
    case 'window':
      log.debug('发送给BW消息', eventName, data);
      return room.send2BWRenderProcess(eventName, data, extInfo);
    case 'views':
      log.debug('发送给BV消息', eventName, data, targetName);
      return toViews({ targetName, targetId });
    case 'nobody':
  }
}
