// Rooms that are entered by a plain address: the older live rooms, and the players of recorded lessons.
import { bringToFront, getMainWindow } from '@/business/BaseLaunchService/window';
import { pupilsWindows } from '@/common/application/windows/ownPage';
import { pageScripts } from '@/common/application/windows/pageScripts';
import { SuperWindow } from '@/common/application/windows/SuperWindow';
import { SHOW_WITHIN_MS } from '@/common/application/windows/windowDefaults';
import { setMenu } from '@/common/application/windows/macMenu';
import { memoryData } from '@/data/memoryData';
import { ExitRoomType } from '@/enum/common';
import { MemoryKey } from '@/enum/storeKeys';
import { host, type HostPage, type HostWindow } from '@/shell';
import { GoClassRoomLog as log } from '@/logger';
import { HttpServer } from '@/service/localServer';
import { errorJson } from '@/utils/errors';
import { isMac } from '@/utils/platform';
import { tellHomeOfClose } from '../app-flow-entry/exitRoomEntry';
import { classFlow } from '../baseRoomController/classFlow';
import { EV2AppInit } from '../baseRoomController/EV2AppInit';
import { errorBox } from '../baseRoomController/roomWindow';
import { lessonOf } from '../presentClass';
import { pageOfRoomV1, type RoomPage } from './roomAddress';
import { fillScreen, listenToRoomV1 } from './roomV1Events';
import { takeOverFromHome, warnOfRefusal } from './takeOver';

/** Kinds of rooms in reports. The first kind with a mark that the address contains counts. */
const reportedKinds = [
  { marks: ['math-live'], roomType: 3, name: '数学' },
  { marks: ['san-live', 'elearning/course/videoplayer'], roomType: 1, name: '三分屏' },
  { marks: ['english-live'], roomType: 4, name: '英语' },
] as const;

let present: { window: HostWindow; address: string } | undefined;

/** Returns the address with which the open room was entered, or "" if no room is open. */
export const addressOfRoomV1 = (): string => (present && !present.window.isDestroyed() ? present.address : '');

/** Returns whether the room has opened. */
export function goClassRoomV1(requester: unknown, address: string): boolean {
  if (isRefused(requester, address)) return false;
  // The offline page always means the built-in players, even if the network has just come back.
  const isOffline = memoryData.get(MemoryKey.isOnline) === 'offline' || host.session.isLocal(address);
  const page = pageOfRoomV1(address, isOffline);
  if (!page) {
    log.error('no page for a room', address);
    errorBox.badAddress();
    return false;
  }
  noteKind(address);
  void HttpServer.serverRestart();
  if (isMac) setMenu();

  const window = SuperWindow.createBrowserWindow({
    show: false,
    skipTaskbar: true,
    movable: false,
    resizable: true,
    page: { ...pageScripts('index'), showWithinMs: SHOW_WITHIN_MS },
  });
  present = { window, address };
  takeOverFromHome(window, {
    lesson: lessonOf(address),
    bizLine: new URLSearchParams(/\?([^#]*)/.exec(address)?.[1]).get('bizLine'),
    leave: () => classFlow.get().exitRoom({ from: ExitRoomType.fromActionV1, options: [window.id] }),
  });
  window.on('closed', () => tellHomeOfClose(window.id));
  listenToRoomV1(window, address);
  fillScreen(window);
  load(window.page, page).then(
    () => log.info('[三分屏教室] - loadURL done', window.page.url()),
    (error: unknown) => log.error('[三分屏教室] - loadURL', errorJson(error)),
  );
  return true;
}

/** There is one room at a time. An open room comes to the front, unless it asks itself or is still covered. */
function isRefused(requester: unknown, address: string): boolean {
  const open = pupilsWindows().find((window) => window !== getMainWindow() && !window.isDestroyed());
  if (!open && !EV2AppInit.isClassSwitching) return false;
  warnOfRefusal(open?.page.url() ?? '', address);
  if (!open || open.id === requester || !open.isVisible()) return true;
  bringToFront(open);
  return true;
}

function noteKind(address: string): void {
  const kind = reportedKinds.find(({ marks }) => marks.some((mark) => address.includes(mark)));
  if (!kind) return;
  memoryData.set(MemoryKey.roomType, kind.roomType);
  log.info(`设置roomType-${kind.name}，上报用`);
}

const load = (page: HostPage, what: RoomPage): Promise<void> =>
  'url' in what
    ? page.load(what.url, { headers: { pragma: 'no-cache' } })
    : page.loadFile(what.path, { search: what.search });
