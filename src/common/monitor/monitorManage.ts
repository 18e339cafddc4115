import { SOCKET_CHANNEL } from '@/config/businessConfig';
import {
  containerErrorCode,
  containerUbsCodeUbs,
  interRoomCodeError,
  interRoomCodeUbs,
  nodePlayerCodeError,
  nodePlayerCodeUbs,
  SignFrom,
  SignLogCode,
  signLogCodeUbs,
} from '@/enum/log';
import { MonitorLog, SystemInfoLog } from '@/logger';
import { clientProcesses, useOf } from '../system/os/usage';
import { monitor } from './monitor';
import { RoomWatch, type Watched, type WatchedRoom } from './roomWatch';
import type { LoggedSignal } from './signalRecord';
import { UpLoad } from './upLoad';

/** The steps in the life of a window or view, as performance records number them. Negative numbers are failures. */
export const FlowHookId = {
  CREATE: 1,
  INIT: 2,
  LOADED: 3,
  CREATED: 4,
  DESTORY: 5,
  DESTORYED: 6,
  CRASHED: -1,
  CREATEERROR: -2,
  DESTORYERROR: -3,
} as const;
export type FlowHookId = (typeof FlowHookId)[keyof typeof FlowHookId];

/** Kinds of views in these records. */
export const ContainerFlagId = {
  COCOS: 1,
  SHULT: 2,
  VELK: 3,
  COMMON: 4,
  ROOM: 5,
  UI: 6,
  NOBOOK: 7,
  GGB: 8,
  OTHER: 9,
} as const;

const kindByName = new Map<string, number>([
  ['courseContainer', ContainerFlagId.COCOS],
  ['shultContainer', ContainerFlagId.SHULT],
  ['velkContainer', ContainerFlagId.VELK],
  ['nobookContainer', ContainerFlagId.NOBOOK],
  ['ggbContainer', ContainerFlagId.GGB],
  ['room', ContainerFlagId.ROOM],
]);
const kindByType = new Map<string, number>([
  ['UIBV', ContainerFlagId.UI],
  ['COMMONACT', ContainerFlagId.COMMON],
]);

interface Container {
  type: 'browserWindow' | 'browserView';
  extcode: string;
  name: string;
  id?: number;
  url?: string;
}

/** Pages give their codes as numbers or as texts. */
type Code = number | string;

const PLAYER_IS_READY = 2;

/** The events that cause a performance record at once, as the record numbers them. */
const Step = { roomView: -6, roomViewFailed: -66, playerReady: 7, playerFailed: -7 } as const;

const measureNow = (hi: number): void => UpLoad.startDetection({ loop: -1, extendData: { hi } });

/** Turns the reports of windows, views, players and signals into log lines and records. */
export class MonitorManage {
  private hasInit = false;
  /** When the latest view of each name was made. */
  private readonly nameTimeMap = new Map<string, string>();
  private readonly roomWatch = new RoomWatch();

  /** Windows and views have log lines only after this call, which follows when the home page is there. */
  init(): void {
    this.hasInit = true;
  }

  containerUbs(options: Container & { target: number }): void {
    if (!this.hasInit) return;
    monitor.log(containerUbsCodeUbs().get(options.target), '', JSON.stringify(options));
    if (options.name === 'room') measureNow(Step.roomView);
  }

  containerError(options: Container & { catch: number }): void {
    if (!this.hasInit) return;
    monitor.log(containerErrorCode().get(options.catch), options.extcode, JSON.stringify(options));
    if (options.name === 'room') measureNow(Step.roomViewFailed);
  }

  nodePlayerUbs({ target }: { target?: Code }): void {
    monitor.log(nodePlayerCodeUbs().get(Number(target)));
    if (Number(target) === PLAYER_IS_READY) measureNow(Step.playerReady);
  }

  nodePlayerError({ catch: code, extcode }: { catch?: Code; extcode?: string }): void {
    monitor.log(nodePlayerCodeError().get(Number(code)), extcode);
    measureNow(Step.playerFailed);
  }

  interRoomUbs({ target, msg }: { target: number; msg?: string }): void {
    monitor.log(interRoomCodeUbs().get(target), msg);
  }

  /** @offered */
  interRoomError({ catch: code, extcode }: { catch: number; extcode?: string }): void {
    monitor.log(interRoomCodeError().get(code), extcode);
  }

  /** @offered */
  signLog(options: { target: number; [more: string]: unknown }): void {
    monitor.log(signLogCodeUbs().get(options.target), JSON.stringify(options));
  }

  /** Reports a step of a signal on its way to a page or container. The router also reports how the signal came. */
  signLogUpload(signal: LoggedSignal, code: SignLogCode, channel = '', from: SignFrom = SignFrom.UnKnow): void {
    const number = (signal.sig_no ?? '') as Code;
    MonitorLog.debug(`[信令日志上报]_开始上报_signLogUpload:${number}_${code} ${channel} ${from}`);
    void UpLoad.siginLog(signal, code, from);
    if (code !== SignLogCode.CenterSign || !channel) return;
    const source = channel === SOCKET_CHANNEL.LOCAL ? SignLogCode.GetSignFromLocal : SignLogCode.KeepLiveSign;
    void UpLoad.siginLog(signal, source, from);
  }

  /** Reports a step in the life of a window or view. `time` is how long its page took to load. */
  perfomaceForBWBV({ hookid, name, type, time }: { hookid: FlowHookId; name: string; type: string; time?: number }) {
    if (hookid === FlowHookId.CREATE) this.nameTimeMap.set(name, String(Date.now()));
    const extendData = {
      whookid: hookid,
      wbrowerid: `${name}_${this.nameTimeMap.get(name)}`,
      wbus: this.judgeFlag(name, type),
      wbrowername: name,
      wloadtimer: time || undefined,
    };
    UpLoad.startDetection({ loop: -2, extendData });
  }

  openListenTask = (room: WatchedRoom): void => this.roomWatch.openListenTask(room);
  closeListenTask = (): void => this.roomWatch.closeListenTask();
  // @offered: the next two.
  listenTask = (time: number, room: WatchedRoom): void => this.roomWatch.listenTask(time, room);
  compareTask = (containers: readonly Watched[]): Promise<void> => this.roomWatch.compareTask(containers);

  judgeFlag = (name: string, type: string): number =>
    kindByName.get(name) ?? kindByType.get(type) ?? ContainerFlagId.OTHER;

  /** @offered */
  getAppPerformance = (): Record<string, never> => ({});

  getSimpleLog = (): Promise<string[]> => monitor.getSimpleLog();

  /** Logs what all processes of the client use at this moment, and returns the line. */
  async markPerfLog(extMsg: string): Promise<string> {
    const all = await clientProcesses();
    const use = useOf(all);
    const line =
      `markPerfLog:${extMsg},自上次查询以来的CPU使用率：${use.cpu.toFixed(2)}%, 参考：${all[0].cpu.toFixed(2)}%,` +
      `当前占用的物理内存RAM总量：${use.ram.toFixed(2)}MB;已被占用的物理内存最大值：${use.peak.toFixed(2)}MB;` +
      `不与其他进程共享的私有内存：${use.private.toFixed(2)}MB;`;
    SystemInfoLog.info(line);
    return line;
  }
}

export const v2MonitorManage = new MonitorManage();
