import FormData from 'form-data';
import { GRAY_SWITCH_KEYS } from '@/config/businessConfig';
import { runtimeConfig } from '@/config/runtimeConfig';
import { ZUZEVOZ_OPTIMIZE_BWBVCONFIG, ZUZEVOZ_OPTIMIZE_DEFAULT_CONFIG } from '@/config/coreConfig';
import { initLocalDataKey } from '@/data/startRecord';
import { localData } from '@/data/localData';
import { LocalDataKey, MemoryKey } from '@/enum/storeKeys';
import { memoryData } from '@/data/memoryData';
import { APM } from '@/logger';
import { basePellamRequest, baseSarrowRequest, type PellamReply, type SarrowReply, type Switch } from './services';

/** The switches that the client asks for after each login. */
const loginSwitches = [
  'pc_electron_model',
  'useWebrtcPlayerAudio',
  'SwitchLcsProtocol',
  'PC_ZUZEVOZ_OPTIMIZE',
  'PC_OFFLINE_RESOURCES',
  'WinStuKrtc2NewPlayer',
  'WinStuKrtc2NewPlayerEnableCache',
] as const;

const NOBODY = { uid: [] };

/** By default, module packages are switched off. */
const globalDefault = JSON.stringify({ pcskyform: { talvik: { open: false, modules: [], ...NOBODY }, nsock: NOBODY } });

export interface Query<Data> {
  queryKey: string;
  /** Whether to store the value under that name; true if absent. */
  autoSave?: boolean;
  /** Makes the value from the reply's data. */
  resultHandle?: (data?: Data) => unknown;
}

function formOf(fields: Record<string, string | number>): FormData {
  const form = new FormData();
  for (const [name, value] of Object.entries(fields)) form.append(name, String(value));
  return form;
}

const counts = (entry: Switch | undefined): entry is Switch => entry?.match === 1;

/** Returns the value of a switch that applies to the pupil, and 0 for all others. Throws if the value is not JSON. */
const valueOf = (entry: Switch | undefined): unknown => (counts(entry) && JSON.parse(String(entry.val))) || 0;

const numberOf = (entry: Switch | undefined): number => (counts(entry) ? Number(entry.val) : 0);

/** Returns the object that a reply contains as text, or the default if there is none. Throws if the text is not JSON. */
function objectIn<Value extends object>(reply: SarrowReply | null, otherwise: Value): Value {
  const isThere = reply?.errNo === 0 && reply.data?.val !== undefined;
  return (isThere && (JSON.parse(String(reply.data?.val)) as Value | null)) || otherwise;
}

/** Asks the school for this pupil's switches, and stores them where every process can read them. */
export class ApmSwitchMatch {
  // @offered: the client itself calls the functions.
  static basePellamRequest = basePellamRequest;
  static baseSarrowRequest = baseSarrowRequest;
  static initLocalDataKey = initLocalDataKey;

  /** Called after each login. */
  static async init(): Promise<void> {
    APM.info('[init][策略开关]初始化开始');
    try {
      await this.getPellamMatchConfig();
      this.getBwbvConfigFromSarrow().catch((error: unknown) => APM.error('[init][策略开关]初始化错误 ', error));
      APM.info('[init][策略开关]初始化结束');
    } catch (error) {
      APM.error('[init][策略开关]初始化错误 ', error);
    }
  }

  static async getPellamMatchConfig(): Promise<void> {
    const uid = this.uidFor('getPellamMatchConfig');
    if (!uid) return;
    const reply = await this.askPellam('getPellamMatchConfig', loginSwitches, uid);
    if (!reply?.data) {
      this.saveDefaultLocalData();
      return;
    }
    const { data } = reply;
    const model = numberOf(data.pc_electron_model);
    const audio = valueOf(data.useWebrtcPlayerAudio);
    if (counts(data.PC_ZUZEVOZ_OPTIMIZE)) {
      const open = numberOf(data.PC_ZUZEVOZ_OPTIMIZE) || 0;
      this.saveConfig2LocalData(GRAY_SWITCH_KEYS.ZUZEVOZ_OPTIMIZE, { ...ZUZEVOZ_OPTIMIZE_DEFAULT_CONFIG, open });
      if (open) await this.getConfigFromSarrow();
    }
    // All values are read before the first one is stored. So if one is damaged, no record changes.
    const values = {
      [GRAY_SWITCH_KEYS.ENABLE_AI]: !model,
      [GRAY_SWITCH_KEYS.MEDIASDK_WEBRTCAUDIO]: audio,
      [GRAY_SWITCH_KEYS.PC_OFFLINE_RESOURCES]: valueOf(data.PC_OFFLINE_RESOURCES),
      [GRAY_SWITCH_KEYS.KRTC_NEWPLAYER]: valueOf(data.WinStuKrtc2NewPlayer),
      [GRAY_SWITCH_KEYS.WinStuKrtc2NewPlayerEnableCache]: valueOf(data.WinStuKrtc2NewPlayerEnableCache),
    };
    this.saveAll(values);
  }

  static async getConfigFromSarrow(): Promise<void> {
    const reply = await this.askObject('getConfigFromSarrow', 'ZuzevOzOptimizeConfig');
    if (reply === undefined) return;
    const value = objectIn(reply, ZUZEVOZ_OPTIMIZE_DEFAULT_CONFIG);
    this.saveConfig2LocalData(GRAY_SWITCH_KEYS.ZUZEVOZ_OPTIMIZE, { open: 1, ...value });
  }

  static async getBwbvConfigFromSarrow(): Promise<void> {
    const reply = await this.askObject('getBwbvConfigFromSarrow', 'ClassProgressPerformance');
    if (reply === undefined) return;
    const value = objectIn(reply, ZUZEVOZ_OPTIMIZE_BWBVCONFIG);
    this.saveConfig2LocalData(GRAY_SWITCH_KEYS.BWBV_PERFORMANCE, { open: Boolean(value.hit), ...value });
  }

  /** Also called before a login. */
  static async handleGetGlobalConfig(): Promise<void> {
    const reply = await baseSarrowRequest(formOf({ key: 'pcStudentGlobalConfig' }));
    APM.info('[pcStudentGlobalConfig][Sarrow平台] 接口数据返回 ', JSON.stringify(reply));
    const value = reply?.data ? (reply.data.val ?? {}) : globalDefault;
    this.saveConfig2LocalData(GRAY_SWITCH_KEYS.PC_GLOBAL_CONFIG, value);
  }

  static async getOfflineResourceConfig(): Promise<unknown> {
    const uid = this.uidFor('getOfflineResourceConfig');
    if (!uid) return undefined;
    const key = GRAY_SWITCH_KEYS.PC_OFFLINE_RESOURCES;
    const reply = await this.askPellam('getOfflineResourceConfig', [key], uid);
    if (!reply?.data) return 0;
    try {
      const value = valueOf(reply.data[key]);
      this.saveConfig2LocalData(key, value);
      return value;
    } catch (error) {
      APM.error('[getOfflineResourceConfig][策略开关] ', error);
      return 0;
    }
  }

  /** @offered */
  static async queryConfigFromPellam(options: Query<NonNullable<PellamReply['data']>>): Promise<unknown> {
    const name = 'queryConfigFromPellam';
    const uid = this.uidFor(name, Boolean(options.queryKey));
    if (!uid) return options.resultHandle?.() ?? null;
    return this.keep(options, (await this.askPellam(name, [options.queryKey], uid))?.data);
  }

  /** @offered */
  static async queryConfigFromSarrow(options: Query<NonNullable<SarrowReply['data']>>): Promise<unknown> {
    const name = 'queryConfigFromSarrow';
    if (!this.uidFor(name, Boolean(options.queryKey))) return options.resultHandle?.() ?? null;
    const reply = await baseSarrowRequest(formOf({ key: options.queryKey }));
    this.logReply(name, reply);
    return this.keep(options, reply?.data);
  }

  /** Stores the values that apply if the switch service returns none. */
  static saveDefaultLocalData(): void {
    const isForced = Boolean(runtimeConfig.disable_zuzevoz_optimize_gray);
    const value = isForced ? 1 : 0;
    this.saveAll({
      [GRAY_SWITCH_KEYS.ENABLE_AI]: 1,
      [GRAY_SWITCH_KEYS.MEDIASDK_WEBRTCAUDIO]: 0,
      [GRAY_SWITCH_KEYS.ENABLE_NSOCK]: 0,
      [GRAY_SWITCH_KEYS.ZUZEVOZ_OPTIMIZE]: { open: value, cosCpy: value, preDownload: value, classStep: 0 },
      [GRAY_SWITCH_KEYS.PC_OFFLINE_RESOURCES]: 0,
      [GRAY_SWITCH_KEYS.KRTC_NEWPLAYER]: 0,
      [GRAY_SWITCH_KEYS.WinStuKrtc2NewPlayerEnableCache]: 0,
    });
  }

  /** The next run asks the school again, so the switches need not survive a crash. */
  static saveConfig2LocalData(key: string, val: unknown): void {
    localData.soon(() => localData.set(`${LocalDataKey.GRAY_CONFIG}.${key}`, val));
  }

  static getConfigFromLocalData<Value = unknown>(key: string): Value | null | undefined {
    return localData.get<Value>(`${LocalDataKey.GRAY_CONFIG}.${key}`);
  }

  private static saveAll(records: Record<string, unknown>): void {
    localData.soon(() => {
      for (const [key, value] of Object.entries(records)) this.saveConfig2LocalData(key, value);
    });
  }

  /** Returns the id of the pupil, or nothing if nobody is logged in or the caller has no key to ask for. */
  private static uidFor(name: string, hasKey = true): string | number | undefined {
    const uid = memoryData.get(MemoryKey.UID);
    if (uid && hasKey) return uid;
    APM.info(`[${name}][策略开关] no uid `, uid);
    return undefined;
  }

  private static async askPellam(name: string, keys: readonly string[], uid: string | number) {
    const reply = await basePellamRequest(formOf({ switchKeys: JSON.stringify(keys), uid }));
    this.logReply(name, reply);
    return reply;
  }

  /**
   * Returns the reply for one of the pupil's objects, null if there is no answer, and nothing if nobody is logged in.
   */
  private static async askObject(name: string, key: string): Promise<SarrowReply | null | undefined> {
    const uid = this.uidFor(name);
    if (!uid) return undefined;
    const reply = await baseSarrowRequest(formOf({ key, uid }));
    this.logReply(name, reply);
    return reply;
  }

  private static keep<Data>({ queryKey, autoSave = true, resultHandle }: Query<Data>, data: Data | null | undefined) {
    if (!data) return null;
    const value = resultHandle?.(data);
    if (autoSave && value !== undefined && value !== null) this.saveConfig2LocalData(queryKey, value);
    return value;
  }

  private static logReply(name: string, reply: unknown): void {
    APM.info(`[${name}][策略开关] 接口数据返回 `, JSON.stringify(reply));
  }
}
