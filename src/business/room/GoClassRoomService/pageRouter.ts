// The way into a room leads over pages of the school, one for each step. Their order and addresses are told by the first
// of them; both are kept with the data of the lesson.
import { join } from 'node:path';
import { v2MonitorManage } from '@/common/monitor';
import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import { PC_STAGE_ENUM } from '@/config/businessConfig';
import { STATIC_PATH } from '@/config/paths';
import { commonData } from '@/data/commonData';
import { localData } from '@/data/localData';
import { LocalDataKey } from '@/enum/storeKeys';
import { EV2AppInitLog as log } from '@/logger';
import { isObject } from '@/utils/kinds';
import { getNowStage, PCStageSwitch } from '../stage';

export const GoRoomStep = {
  INIT: 'init',
  SIGNIN: 'signIn',
  GROUP: 'group',
  DOWNLOAD: 'download',
  ROOMCONTAINER: 'roomContainer',
} as const;
export type GoRoomStep = (typeof GoRoomStep)[keyof typeof GoRoomStep];

/** Where the next page goes: the open room. */
type PageWindow = Pick<MainWindow, 'loadURL' | 'setBackgroundColor'>;

export interface MoveOptions {
  /** On to the three-split-screen pages before class. */
  isSanLive?: unknown;
  backgroundColor?: string;
}

/** Addresses by steps; with `isLBP` the options of an entry in which the client itself leads from page to page. */
export function regEnterRoomIngPageConfig(config: unknown, isLBP = false): void {
  if (isLBP) {
    localData.set(LocalDataKey.ROOM_URL_CONFIG, typeof config === 'string' ? config : JSON.stringify(config));
  } else {
    commonData.setEnterRoomPageConfig(config);
  }
}

/** The steps in their order. */
export const regEnterRoomIngPageRouter = (pageFlow: unknown): void => commonData.setEnterRoomFlowConfig(pageFlow);

/** The page after the step `from`, or that of the step `to`. */
function nextPage(from: string, to: string): string {
  const { flow, pageConfig } = commonData.getEnterRoomConfig();
  if (!Array.isArray(flow) || !isObject(pageConfig)) throw new Error('pageSwitch: no pages are registered');
  const step = to || flow[flow.indexOf(from) + 1];
  const page = (step && pageConfig[step]) || pageConfig[GoRoomStep.INIT];
  return typeof page === 'string' ? page : '';
}

/** Loads the next page; once the class has begun, or for other pages before it, the room opens anew with that page. */
export async function pageSwitch(
  from: string,
  to: string,
  config: MoveOptions = {},
  mainWindow?: PageWindow,
): Promise<boolean> {
  const url = nextPage(from, to);
  const { isSanLive, backgroundColor } = config;
  log.info('pageSwitch', url, config);
  if (!mainWindow) return false;
  try {
    if (isSanLive) {
      log.info('去往课前三分屏', url);
      await PCStageSwitch(PC_STAGE_ENUM.BEFORE_CLASS_LIVE, { url, sanLive: isSanLive });
    } else if (getNowStage() === PC_STAGE_ENUM.ENTER_ROOM_READY) {
      log.info('去往课后三分屏', url);
      await PCStageSwitch(PC_STAGE_ENUM.AFTER_CLASS, { url, sanLive: isSanLive });
    } else {
      if (backgroundColor) mainWindow.setBackgroundColor(backgroundColor);
      if (url) await mainWindow.loadURL(url);
    }
    return true;
  } catch (error) {
    log.error('pageSwitch ', (error as Error).message);
    return false;
  }
}

/** For rooms into which the client itself leads: after its first page comes the download, then the room. */
export const EV2RoomRouter = {
  EV2ReadyPage(roomStep: string, mainWindow: PageWindow): void {
    const { downUrl } = JSON.parse(localData.get<string>(LocalDataKey.ROOM_URL_CONFIG) ?? '') as { downUrl: string };
    const isInit = roomStep === GoRoomStep.INIT;
    const url = isInit ? downUrl : join(STATIC_PATH, 'room-container/index.html');
    const known = isInit || roomStep === GoRoomStep.DOWNLOAD;
    const msg = isInit
      ? `开始跳转 从init > 下载  ${url}`
      : `${known ? '' : `｛${roomStep}｝`}开始跳转 从 down >room ${url}`;
    log.info(msg);
    v2MonitorManage.interRoomUbs({ target: isInit ? 2 : 8, msg });
    void mainWindow.loadURL(url);
  },
};
