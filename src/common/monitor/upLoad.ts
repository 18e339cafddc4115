import { PERFROMANCE_UPLOAD_CONFIG } from '@/config/coreConfig';
import { studentAppConfig } from '@/config/studentAppConfig';
import { memoryData } from '@/data/memoryData';
import { SignFrom, type SignLogCode } from '@/enum/log';
import { MemoryKey } from '@/enum/storeKeys';
import { PerformanceLog as log } from '@/logger';
import { errorJson } from '@/utils/errors';
import { postBatch } from './batch';
import type { Values } from './courier';
import { monitor } from './monitor';
import { healthRecord, pageRecord } from './health';
import { type LoggedSignal, signalRecord } from './signalRecord';
import { getDeviceInfo, getHostDevice, getUserInfo } from './tool';

export interface Detection {
  /** -1: one performance record now. -2: a step in the life of a window or view. Otherwise regular records begin. */
  loop?: number;
  extendData?: Values;
}

const NOW = -1;
const STEP = -2;

/** Writes two lines, because people who read the logs search for either of them. */
function logLost(kind: string, error: unknown): void {
  for (const line of [1, 2]) log.error(`[${kind}]上报失败${line}`, errorJson(error));
}

/** Makes the records for the school's log collection. No failure reaches the caller, and nobody needs to wait. */
export class LogBatch {
  private timer: NodeJS.Timeout | undefined;
  private user: ReturnType<typeof getUserInfo> | undefined;
  private device: Awaited<ReturnType<typeof getDeviceInfo>> | undefined;

  constructor(private readonly post = postBatch) {}

  /** Sends what a page has measured. */
  async healthLog(feData: unknown): Promise<void> {
    try {
      const ofPage = pageRecord(feData);
      const uid = ofPage.uid ?? (studentAppConfig._getUid() || 0);
      if (uid === 0) log.info('[健康度],uid为0，拦截上报，上报了也对应不上相关的用户');
      else await this.post('health', await healthRecord({ ...ofPage, uid }));
    } catch (error) {
      logLost('健康度', error);
    }
  }

  async siginLog(feData: LoggedSignal | string, nodeNum: SignLogCode, fromNum: SignFrom = SignFrom.UnKnow) {
    try {
      const signal = typeof feData === 'string' ? (JSON.parse(feData) as LoggedSignal) : feData;
      const record = signalRecord(signal, nodeNum, fromNum);
      if (record) await this.post('signal', record);
      else log.debug('信令的traceId不存在，没有上报点位, sig_no:', signal.sig_no);
    } catch (error) {
      logLost('信令日志', error);
    }
  }

  startDetection({ loop, extendData }: Detection = {}): void {
    if (loop === NOW) {
      void this.performanceLogProvide(loop, extendData);
    } else if (loop === STEP) {
      if (Number(extendData?.whookid) < 0) void this.performanceLogProvide(loop, extendData);
      void this.perBrowerData(extendData);
    } else if (PERFROMANCE_UPLOAD_CONFIG.detetime) {
      this.closeDetection();
      const report = (): void => {
        void this.performanceLogProvide();
        void monitor.uploadPerformance();
      };
      this.timer = setInterval(report, PERFROMANCE_UPLOAD_CONFIG.detetime).unref();
    }
  }

  /** Ends the regular records. */
  closeDetection(): void {
    clearInterval(this.timer);
  }

  async performanceLogProvide(loop?: number, extendData?: Values): Promise<void> {
    try {
      const user = this.userPart();
      if (!user) return;
      const device = await this.devicePart();
      const parts =
        loop === NOW || loop === STEP ? { ...device, ...extendData } : { ...(await getHostDevice()), ...device };
      memoryData.set('isCrash', 0);
      await this.post('performance', { ...user, ...parts, t: String(Date.now()) }).finally(() => {
        memoryData.set(MemoryKey.apmEe, '');
        memoryData.set('performanceLog_ds', 0);
      });
    } catch (error) {
      log.error('[性能日志]上报失败', errorJson(error));
    }
  }

  /** Sends a step of a window or view. There are many steps, so a lost record is not logged. */
  async perBrowerData(browpre?: Values): Promise<void> {
    const user = this.userPart();
    if (!user) return;
    await this.devicePart()
      .then((device) => this.post('performance', { ...device, ...user, ...browpre, t: String(Date.now()) }))
      .catch(() => undefined);
  }

  /** Call this when the lesson or the course has changed. */
  updateUser(): void {
    this.user = getUserInfo();
    log.info('updateUser', this.user);
  }

  /** Returns nothing while no pupil is logged in. A second pupil must not be reported under the first one's name. */
  private userPart(): Values | undefined {
    const uid = memoryData.get(MemoryKey.UID);
    if (!uid) return undefined;
    if (this.user?.uid !== uid) this.updateUser();
    return this.user;
  }

  /** Some facts about the machine come in slowly. The result is kept only when it has all of them. */
  private async devicePart(): Promise<Values> {
    const { device } = this;
    if (device?.sp && device.i !== 'default' && device.sysgpu !== 'default') return device;
    return (this.device = await getDeviceInfo());
  }
}

export const UpLoad = new LogBatch();
