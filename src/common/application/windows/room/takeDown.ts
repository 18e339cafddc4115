// How a room ends. Its window closes afterwards, whatever has failed here.
import { FlowHookId, v2MonitorManage } from '@/common/monitor';
import { PC_STAGE_ENUM } from '@/config/businessConfig';
import type { HostWindow } from '@/shell';
import { BwmLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import type MainWindow from './MainWindowManager';
import type { RoomMessages } from './RoomMessages';

/** What ends with a room besides its window. Whoever opens the room hands it in. */
export interface RoomServices {
  /** Changes the stage of the class. */
  switchStage(stage: string, options: object): Promise<void>;
  /** Forgets the room's business containers, whose views have gone. */
  resetContainers(): Promise<void>;
}

/** No step of the room's end may delay the closing of the window for longer. */
const PATIENCE_MS = 3000;

export async function takeDown(room: MainWindow, messages: RoomMessages, services: RoomServices): Promise<void> {
  await inTime(() => services.switchStage(PC_STAGE_ENUM.EXIT_ROOM, {})).catch((error: unknown) =>
    BwmLog.error(`退出直播教室_异常_${errorJson(error)}`),
  );
  room.performanceTrack(FlowHookId.DESTORY);
  BwmLog.info('退出直播教室_开始');
  try {
    room.eleWindowList.clear();
    room.browserViewManager?.destroy();
    await inTime(() => services.resetContainers());
    v2MonitorManage.closeListenTask();
    messages.forgetListeners();
    room.performanceTrack(FlowHookId.DESTORYED);
    if (room.currentWindow) moveOutOfSight(room.currentWindow);
  } catch (error) {
    BwmLog.error(`退出直播教室_异常_${(error as Error).message}`);
    room.performanceTrack(FlowHookId.DESTORYERROR);
  }
}

function moveOutOfSight(window: HostWindow): void {
  const [x, y] = window.contentSize();
  if (!x || !y) return;
  window.setBounds({ x, y });
  BwmLog.info('退出直播教室_移动课中BW位置_右下角隐藏', [x, y]);
}

async function inTime(work: () => Promise<void>): Promise<void> {
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<never>((_, fail) => {
    timer = setTimeout(() => fail(new Error(`not within ${PATIENCE_MS} ms`)), PATIENCE_MS);
  });
  await Promise.race([(async () => work())(), late]).finally(() => clearTimeout(timer));
}
