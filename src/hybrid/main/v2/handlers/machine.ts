import { ApmSwitchMatch } from '@/common/network/switches/apmSwitchMatch';
import { systemHelper } from '@/common/system/os/systemHelper';
import { audibleVolume } from '@/common/system/os/volume';
import type { AppInfoRecord, SysInfoRecord } from '@/common/system/os/record';
import { facility } from '@/common/system/os/facility';
import { Schedule } from '@/common/system/os/schedule';
import { GRAY_SWITCH_KEYS } from '@/config/businessConfig';
import { localData } from '@/data/localData';
import { memoryData } from '@/data/memoryData';
import { LocalDataKey, MemoryKey } from '@/enum/storeKeys';
import { host, type Sender } from '@/shell';
import { IpcLog } from '@/logger';
import { pingSchool } from '../../machine';
import { standard, success } from '../reply';
import type { HandlersV2, ListenersV2, Room } from '../types';

/** What pages ask about the machine and its network. */
export const machineHandlers = {
  ...standard({
    EV2GetOSVersion() {
      const known = memoryData.get(MemoryKey.KRV_SYS_INFO) as SysInfoRecord | undefined;
      const stored = localData.get<AppInfoRecord>(LocalDataKey.APP_INFO);
      const system = known && 'systemVersion' in known.SystemInfo ? known.SystemInfo.systemVersion : '';
      const versionCode = known?.versionCode || stored?.systemVersionCode;
      const versionName = system || stored?.systemVersionName;
      if (!known || versionCode === undefined || versionName === undefined) {
        return { errNo: 2, errMsg: '版本号检测获取参数失败' };
      }
      return { data: { name: 'RetOSVersion', versionCode, versionName } };
    },
    EV2ApmSwitchMatch: () => ({
      apmSwitchMatchData: ApmSwitchMatch.getConfigFromLocalData(GRAY_SWITCH_KEYS.PLQAPMSWITCHELE),
    }),
    /** Every machine is good enough. */
    EV2TestAiSdk: () => ({ data: 0 }),
    EV2PingCheck: async () => ({ krvPing: await pingSchool() }),
    /** Fails when the volume cannot be read: with a 0, pages would warn the pupil. */
    EV2GetVolume: async () => ({ data: await audibleVolume() }),
    async EV2GetNetwork() {
      const networks = await facility.networkInterfaces();
      IpcLog.info('EV2GetNetwork', networks);
      return { data: networks[0] };
    },
  }),

  EV2IsNetWorkAlive: async (_event, _room, ids) => ({
    ...success('EV2IsNetWorkAlive', ids),
    data: { isAlive: await systemHelper.checkNetWork() },
  }),
  EV2GetAppInfo: () => ({ funcName: 'EV2GetAppInfo', data: memoryData.get(MemoryKey.APP_INFO) }),
  EV2GetCpuUsage: () =>
    systemHelper.getCpuUsage().then(
      (data) => ({ funcName: 'EV2GetCpuUsage', data }),
      (errMsg: unknown) => ({ funcName: 'EV2GetCpuUsage', errMsg }),
    ),
} satisfies Partial<HandlersV2>;

const powerEvents = [
  ['lock-screen', true, '系统-锁屏'],
  ['unlock-screen', false, '系统-锁屏恢复'],
  ['suspend', true, '系统-挂起'],
  ['resume', false, '系统-挂起恢复'],
] as const;

const polled =
  (channel: string, poll: (typeof Schedule)[keyof typeof Schedule]) =>
  (event: Sender, _room: Room, options: unknown): void => {
    const end = poll(options ?? {}, (value) => event.reply(channel, value));
    if (end) event.onGone(end);
  };

/** Changes of the machine that pages subscribe to. A subscription ends with the page. */
export const SystemListenFunc = {
  EV2SystemLock(event) {
    for (const [name, isAway, text] of powerEvents) {
      const tell = (): void => {
        IpcLog.info(text);
        event.reply('EV2SystemLock', isAway);
      };
      event.onGone(host.power.on(name, tell));
    }
  },
  EV2ListenNetwork: polled('EV2ListenNetwork', Schedule.listenNetwork),
  EV2ListentVolume: polled('EV2ListentVolume', Schedule.listenVolume),
} satisfies Partial<ListenersV2>;
