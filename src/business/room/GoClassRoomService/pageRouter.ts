// The way into a room leads through several pages of the school, one for each step. The first page tells the client the
// order and the addresses of the others, which are kept with the data of the lesson.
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

/** The open room, which loads the next page. */
export interface PageWindow extends Pick<MainWindow, 'setBackgroundColor'> {
  loadURL(url: string): Promise<unknown>;
}

export interface MoveOptions {
  /** The next page is a three-split-screen page before class. */
  isSanLive?: unknown;
  backgroundColor?: string;
}

/** Keeps the addresses of the steps. `isLBP` keeps the options of a room in which the client changes the pages. */
export function regEnterRoomIngPageConfig(config: unknown, isLBP = false): void {
  if (isLBP) {
    localData.set(LocalDataKey.ROOM_URL_CONFIG, typeof config === 'string' ? config : JSON.stringify(config));
  } else {
    commonData.setEnterRoomPageConfig(config);
  }
}

/** Keeps the order of the steps. */
export const regEnterRoomIngPageRouter = (pageFlow: unknown): void => commonData.setEnterRoomFlowConfig(pageFlow);

/** Returns the page of the step `to`, or without it the page after the step `from`. */
function nextPage(from: string, to: string): string {
  const { flow, pageConfig } = commonData.getEnterRoomConfig();
  if (!Array.isArray(flow) || !isObject(pageConfig)) throw new Error('pageSwitch: no pages are registered');
  const step = to || flow[flow.indexOf(from) + 1];
  const page = (step && pageConfig[step]) || pageConfig[GoRoomStep.INIT];
  return typeof page === 'string' ? page : '';
}

/** Loads the next page. Three-split-screen pages, before or after the class, open in a new room window. */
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

/** Changes the pages of a room in which the client does so: first page, download, room. */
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
