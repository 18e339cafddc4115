import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import type { CrashNotice } from '@/common/application/windows/views/types';
import { apmTool } from '@/common/monitor';
import { PC_STAGE_ENUM } from '@/config/businessConfig';
import { memoryData } from '@/data/memoryData';
import { ExitRoomCloseType } from '@/enum/common';
import { BrowserViewNameAlias, MainWindowOptions } from '@/enum/container';
import { ILectureUpdateEventName, IpcLectureUpdateChannel } from '@/enum/lecture';
import { MemoryKey } from '@/enum/storeKeys';
import type { HostWindow } from '@/shell';
import { feLogger } from '@/logger';
import { time } from '@/service/time';
import { eventHub } from '@/utils/events';
import type { RoomPageKind } from './roomWindow';

/** The class cannot go on if the page of one of these crashes. */
const vital: readonly string[] = [
  MainWindowOptions.NAME,
  BrowserViewNameAlias.ROOM,
  BrowserViewNameAlias.COURSECONTAINER,
];

/** Stages that move the class to another window, with the kind of pages that it shows and the option `reload`. */
const reopenings: Readonly<Record<string, { kind: RoomPageKind; reload: boolean }>> = {
  [PC_STAGE_ENUM.BEFORE_CLASS_LIVE]: { kind: 'sanLive', reload: false },
  [PC_STAGE_ENUM.SAN_LIVE_GO2_LIVE]: { kind: 'mixRoom', reload: true },
  [PC_STAGE_ENUM.AFTER_CLASS]: { kind: 'sanLive', reload: true },
};

/** What happens to an open room. Its owner decides what follows. */
export interface RoomEvents {
  /** There is something to see. */
  ready(): void;
  /** The window is about to close, whoever closes it. */
  closing(): void;
  /** The page that runs the class has crashed, or could not be loaded. */
  broken(canReturn: boolean): void;
  /** The class goes on at another address. */
  movesOn(url: string, to: { kind: RoomPageKind; reload: boolean }): void;
}

/** The one room that is open. */
export class OpenRoom {
  readonly openedAt = performance.now();
  /** Why the room is about to end. From then on its events no longer count. */
  over?: 'left' | 'broken' | 'replaced';
  /** Set as soon as the room begins to close, and settled when it has closed. */
  end?: Promise<void>;
  /** The pupil has left the class, even if the next one has been asked for since. */
  isLeft = false;
  /** Set if the class is to open again after this room has closed. Returns whether that is still wanted. */
  comesBack?: () => boolean;
  private readonly stopListening: (() => void)[];

  constructor(
    readonly manager: MainWindow,
    readonly window: HostWindow,
    readonly enter: string,
    events: RoomEvents,
  ) {
    // `onPCStageChange` would not do here: the end of a lecture removes its listeners, and pages end the lecture before
    // they move on.
    this.stopListening = Object.entries(reopenings).map(([stage, reopening]) =>
      eventHub.on(`PC_STAGE_${stage}`, (options?: { url?: string }) => events.movesOn(options?.url ?? '', reopening)),
    );
    window.on('close', () => {
      const isAsked = memoryData.get(MemoryKey.isExitClassRoom) === ExitRoomCloseType.action;
      apmTool._log2APM({ bus_interroom_exit: isAsked ? ExitRoomCloseType.action : ExitRoomCloseType.origin });
      events.closing();
    });
    window.page.on('console', ({ message }) => feLogger('【ROOM BW】', message));
    window.once('ready-to-show', () => events.ready());
    // The window has no frame, so the pupil could not leave the browser's own error page.
    window.page.on('load-failed', ({ isMainFrame }) => {
      if (isMainFrame) events.broken(false);
    });
    manager.listenRenderProcessGone((notice) => {
      if (vital.includes(notice.name)) events.broken(true);
      else this.tellLecture(notice);
    });
    manager.onMainMessage((event, data) => {
      if (event === 'syncMediaTimeStamp') time._syncMediaTime(data);
    });
  }

  /** Called when the window is gone. */
  release(): void {
    for (const stop of this.stopListening) stop();
  }

  private tellLecture(notice: CrashNotice): void {
    const event = ILectureUpdateEventName.CONTAINER_TIMEOUT;
    this.manager.send2RoomRenderer(IpcLectureUpdateChannel.MAINTORENDER, { event, data: notice });
  }
}
