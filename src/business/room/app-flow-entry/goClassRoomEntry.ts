import { getMainWindow } from '@/business/BaseLaunchService/window';
import { AppUpgrade } from '@/business/upgrade/AppUpgrade';
import { pageApi } from '@/common/application/pageApi';
import { isWebAddress } from '@/common/application/windows/open';
import { doubleCloud } from '@/common/network/cloudRules/store';
import { RoomType } from '@/config/businessConfig';
import { getAllPathConfig } from '@/config/paths';
import { isPageOfSchool, securely } from '@/config/schoolHosts';
import { appState } from '@/data/appState';
import { localData } from '@/data/localData';
import { memoryData } from '@/data/memoryData';
import { LocalDataKey, MemoryKey } from '@/enum/storeKeys';
import { GoClassRoomLog as log } from '@/logger';
import { HttpServer } from '@/service/localServer';
import { host } from '@/shell';
import { errorJson } from '@/utils/errors';
import { courseRules } from '../baseRoomController/courseRules';
import { EV2AppInit } from '../baseRoomController/EV2AppInit';
import { unmaskHome } from '../baseRoomController/roomWindow';
import { addressOfRoomV1, goClassRoomV1 } from '../GoClassRoomService/goClassRoomV1';
import { EV2OfflineClassroomLaunch } from '../GoClassRoomService/offlineRoom';
import { regEnterRoomIngPageConfig } from '../GoClassRoomService/pageRouter';
import { closeTakenOver, roomsHaveClosed } from '../GoClassRoomService/takeOver';
import { lessonOf, presentClass } from '../presentClass';
import { type ClassOption, type ClassRequest, isLedByClient, isLocalAddress, parseArgs } from './classOption';
import { type Entry, type EntryOwner, IAPPStageEnum } from './types';

/** Generation of the room, in records of the client's performance. */
const CRCL = { first: 10, second: 11 } as const;

/** Room type in the records if no room has opened. */
const REFUSED = 'normal';

/** Enters a class: [id of the asking window, address or options], or the options alone. */
export class GoClassRoomEntry implements Entry<readonly unknown[]> {
  _lastGoRoomParams: readonly unknown[] = [];
  private hasActions = false;
  private latest: ClassRequest | undefined;

  constructor(readonly appManager: EntryOwner) {}

  async execute(args: readonly unknown[]): Promise<boolean> {
    if (args.length === 0) {
      log.error('goClassroomAction args empty!!!');
      return false;
    }
    log.info('goClassroomAction', args);
    this._lastGoRoomParams = args;
    this.dispatchClassRoom(args).catch((error: unknown) => log.error('goClassRoom error: ', errorJson(error)));
    return true;
  }

  /** @offered */
  async reloadGoRoom(): Promise<void> {
    if (this._lastGoRoomParams.length === 0) return;
    log.info('reloadGoRoom');
    await this.execute(this._lastGoRoomParams);
  }

  async dispatchClassRoom(args: readonly unknown[]): Promise<void> {
    if (args.length === 1) log.info('goClassroomAction new version');
    const request = (this.latest = parseArgs(args));
    try {
      await this.enter(request, args);
    } finally {
      // A later request takes over what this one has begun.
      if (request === this.latest) await this.giveUp(request);
    }
  }

  /**
   * Ends a class that has got its rules, but no window. A module of the school can show a class in its own window. If a
   * page there has asked for the class, the rules stay until that window is gone.
   */
  private async giveUp(request: ClassRequest): Promise<void> {
    const asking = presentClass.hasWindow ? undefined : host.windows.byId(Number(request.requester));
    if (asking && asking !== getMainWindow()) await asking.whenClosed();
    if (request === this.latest) presentClass.giveUp();
  }

  private async enter(request: ClassRequest, args: readonly unknown[]): Promise<void> {
    const isWanted = EV2AppInit.wish();
    const { lessonId, courseId, ai, isTeacher } = request.facts;
    log.info('PARSE args: ', request.facts);

    const isFree = request.isLocal || (ai !== undefined && isTeacher !== undefined);
    const refusal = isForeign(request) ? 'not a host of the school' : isFree ? '' : await this.beforeCheck(request);
    if (!isWanted()) {
      log.info('goClassRoom: something else is wanted by now');
      return;
    }
    if (refusal) log.error('goClassRoom error: ', refusal);
    const isOpen = !refusal && (await this.openRoom(request));
    if (!isOpen && !isWanted()) return;
    const present = EV2AppInit.enter || addressOfRoomV1();
    if (!isOpen && (present || EV2AppInit.isClassSwitching || EV2OfflineClassroomLaunch.isOpen)) {
      // The open room goes on. The refused class may have replaced the rules. A lesson on the disk has none.
      if (isFree) return;
      if (present && !isLocalAddress(present)) await courseRules.fetch(present);
      else if (!EV2AppInit.isClassSwitching) await doubleCloud.removeCourseRules();
      return;
    }
    if (!isOpen) unmaskHome();
    const roomType = isOpen ? kindOf(request) : REFUSED;
    appState._setRoomState({ roomType, lessonId, courseId });
    this.appManager.stage(IAPPStageEnum.APP_ENTER_ROOM, { roomType, goClassRoomOpt: args, lessonId, courseId });
  }

  /** Returns why the class cannot be entered now, or "" if it can. */
  private async beforeCheck(request: ClassRequest): Promise<string> {
    const { option } = request;
    log.info('进教室前检测 - [课中双云规则、版本更新]', option);
    const address = typeof option === 'string' ? option : option.initUrl || option.enter;
    if (address) host.windows.expect(address);
    // If there is no address, the room itself tells the pupil.
    if (address && !(await courseRules.fetch(address))) return '双云检测失败';
    if (request === this.latest && courseRules.areOf(address)) presentClass.prepare(lessonOf(address));
    return (await AppUpgrade.init()).IS_UPDATE === 0 ? '更新检测： 需要更新' : '';
  }

  private async openRoom({ requester, option, isLocal }: ClassRequest): Promise<boolean> {
    if (typeof option === 'string') return this.go2RoomV1(requester, option);
    return isLocal ? this.go2RoomV2Offline(option) : this.go2RoomV2Online(option);
  }

  private async go2RoomV1(requester: unknown, address: string): Promise<boolean> {
    const isWanted = EV2AppInit.presentWish();
    await roomsHaveClosed();
    const isOpen = isWanted() && goClassRoomV1(requester, address);
    if (isOpen) memoryData.set(MemoryKey.crcl, CRCL.first);
    return isOpen;
  }

  private async go2RoomV2Online(option: ClassOption): Promise<boolean> {
    log.info('go2RoomV2Online', option);
    // After a crash there is no room to switch from, and the class is entered in the usual way.
    if (option.switchRoom && EV2AppInit.mainWindow) {
      log.info('go2RoomV2Online switchRoom=true', option.enter);
      appState._setRoomState({ isSwitch: true });
      return EV2AppInit.switchRoom(option);
    }
    if (isLedByClient(option)) regEnterRoomIngPageConfig(option, true);
    if (EV2AppInit.showPresent(option.enter)) return true;
    if (option.enter) {
      const isWanted = EV2AppInit.presentWish();
      await closeTakenOver();
      if (!isWanted()) return false;
    }
    appState._setRoomState({ isSwitch: false });
    void HttpServer.serverRestart();
    this.mixRoomDataInit();
    return EV2AppInit.GoClassRoom(option);
  }

  private async go2RoomV2Offline(option: ClassOption): Promise<boolean> {
    this.mixRoomDataInit();
    return EV2OfflineClassroomLaunch.GoClassRoom(option);
  }

  private mixRoomDataInit(): void {
    if (!this.hasActions) pageApi.get().registerActions();
    this.hasActions = true;
    const paths = getAllPathConfig();
    localData.set(LocalDataKey.LOG_PATH, paths.APP_LOG_PATH);
    localData.set(LocalDataKey.APP_PATHS, paths);
    memoryData.set(MemoryKey.roomType, RoomType.MIX_ROOM);
    memoryData.set(MemoryKey.crcl, CRCL.second);
  }
}

/** Pages in frames can ask for a room at any address. Only pages of the school and built-in ones may become a room. */
function isForeign({ option, isLocal }: ClassRequest): boolean {
  const address = typeof option === 'string' ? option : option.enter;
  if (isLocal || !isWebAddress(address) || !URL.canParse(address)) return false;
  return !isPageOfSchool(securely(address)) && !host.session.isLocal(address);
}

function kindOf({ option, isLocal, facts }: ClassRequest): RoomType {
  if (typeof option === 'string') return isLocal ? RoomType.SAN_OFFLINE : RoomType.SAN_LIVE;
  if (isLocal) return RoomType.MIX_ROOM_OFFLINE;
  return facts.ai === undefined ? RoomType.MIX_ROOM_LIVE : RoomType.AI;
}
