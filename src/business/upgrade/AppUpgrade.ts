// Asks at every login and before every class whether there is a newer client, and carries out the upgrade.
import { Tracing } from '@/common/monitor';
import { httpBase } from '@/common/network/simple/httpBase';
import { runtimeConfig } from '@/config/runtimeConfig';
import { addressOfCode } from '@/config/schoolHosts';
import { memoryData } from '@/data/memoryData';
import { withNumbers } from '@/enum/answers';
import { MemoryKey } from '@/enum/storeKeys';
import { host } from '@/shell';
import globalEventHub, { IAppGlobalEventEnum } from '@/lifecycle/AppEvent';
import { AppUpgradeLog as log } from '@/logger';
import { errorJson } from '@/utils/errors';
import { isMac, macSystemVersion } from '@/utils/platform';
import { sleep } from '@/utils/timer';
import { canInstall, checkedInstaller, fetchedByClient, fetchInstaller, isNewer, openInstaller } from './installer';
import { UpgradeWindow } from './UpgradeWindow';

export interface Offer {
  /** 1 if there is an upgrade for this client. */
  match: number;
  /** `content` holds the release notes, with "-#" between their lines, and `vcname` the version. */
  updateInfo: { url: string; taskId: unknown; forceUpdate?: number | string; content?: string; vcname?: string };
}

/** `IS_UPDATE` is 0 if the upgrade window has just been opened, and 1 if the caller may go on. */
export interface Verdict {
  IS_UPDATE: 0 | 1;
}

/** The steps of an upgrade, with their numbers in the school's statistics. */
const Step = { failed: -1, none: 1, offered: 3, begun: 4, loaded: 5, opened: 6, reported: 7 } as const;

const track = (step: keyof typeof Step): void => Tracing.setTackingData('appupgraderesult', Step[step]);

/** How long to wait for the service. The pupil cannot enter the class before that. */
const PATIENCE_MS = 3000;

const tooLate = (): Promise<never> => sleep(PATIENCE_MS).then(() => Promise.reject(new Error('no answer in time')));

function ask<Data>(service: 'update' | 'updateReport', fields: object): Promise<Data> {
  const common = { appId: runtimeConfig.appId, os: isMac ? 4 : 3, triggerSource: 255 };
  return httpBase.getHttpData<Data>(service, { ...common, ...fields });
}

function question(): object {
  const machine = memoryData.get(MemoryKey.KRV_SYS_INFO);
  if (!machine) throw new Error('nothing is known of the machine yet');
  return {
    vc: machine.versionCode,
    timeStamp: Date.now(),
    osVersion: isMac ? macSystemVersion() : (machine.systemTypeName ?? 'win10'),
    vcname: machine.VersionName,
    lessonId: memoryData.get(MemoryKey.lessonId) || 0,
    courseId: memoryData.get(MemoryKey.courseId) || 0,
    uid: memoryData.get(MemoryKey.UID) || 0,
  };
}

class Upgrade {
  private check?: Promise<Verdict>;
  private window?: UpgradeWindow;
  private isLoading = false;

  /** Never rejects: if the service fails, the pupil can go on. Calls during a check share its result. */
  init(): Promise<Verdict> {
    if (this.window) {
      log.info('[版本更新]：升级窗口已打开，不在重复打开');
      return Promise.resolve({ IS_UPDATE: 1 });
    }
    return (this.check ??= this.checkUpdate().finally(() => (this.check = undefined)));
  }

  private async checkUpdate(): Promise<Verdict> {
    Tracing.time('appupgradetime', 's');
    memoryData.set(MemoryKey.isOpenAppUpgrade, 'yes');
    try {
      const fields = question();
      log.info('[版本更新]：入参', fields);
      const answer = await Promise.race([ask<{ data: Offer }>('update', fields), tooLate()]);
      log.info('[版本更新]：返回数据', answer);
      const { match, updateInfo } = withNumbers(answer.data);
      // If it were forced, an upgrade to the same version would come again after every installation.
      if (match === 1 && isNewer(updateInfo.vcname)) return this.createUpdateView(answer.data);
      log.info('[版本更新]：不需要更新');
      track('none');
      Tracing.time('appupgradetime', 'e');
    } catch (error) {
      track('failed');
      log.error('[版本更新]报错：先跳过更新', errorJson(error));
    }
    memoryData.set(MemoryKey.isOpenAppUpgrade, 'no');
    return { IS_UPDATE: 1 };
  }

  private createUpdateView(offer: Offer): Verdict {
    if (!canInstall()) throw new Error('this client cannot install upgrades');
    const { url } = offer.updateInfo;
    // A forced upgrade that can never be loaded would lock the pupil out.
    addressOfCode(url);
    this.window = new UpgradeWindow(offer, (closed) => void this.upgrade(offer, closed));
    this.window.open();
    track('offered');
    globalEventHub.emit(IAppGlobalEventEnum.APP_UPDATE, { type: 'openUpgradeWindow' });
    return { IS_UPDATE: 0 };
  }

  /**
   * Stops when the upgrade window closes. After that the pupil may be in a class, which no installer must interrupt.
   */
  private async upgrade({ updateInfo: { url, taskId } }: Offer, closed: AbortSignal): Promise<void> {
    if (this.isLoading) return;
    this.isLoading = true;
    globalEventHub.emit(IAppGlobalEventEnum.APP_UPDATE, { type: 'downloading' });
    track('begun');
    try {
      await this.downurl(isMac ? await (await import('./macFeed')).newestBeside(addressOfCode(url).href) : url, closed);
      log.info('[版本更新]：触发更新结束');
      const installer = await checkedInstaller(fetchedByClient);
      closed.throwIfAborted();
      await openInstaller(installer);
    } catch (error) {
      log.error('[版本更新]：下载失败', errorJson(error));
      track('failed');
      this.isLoading = false;
      this.window?.tell('UPDATE_ERROR');
      return;
    }
    await this.updateReport(taskId);
  }

  private async downurl(url: string, signal: AbortSignal): Promise<void> {
    await fetchInstaller(url, {
      signal,
      onProgress: ({ percent }) => this.window?.tell('UPDATE_PERCENT', percent),
    });
    track('loaded');
  }

  private async updateReport(id: unknown): Promise<void> {
    track('opened');
    log.info('[版本更新]：更新上报打点');
    try {
      await ask('updateReport', { id });
      track('reported');
      Tracing.time('appupgradetime', 'e');
      log.info('[版本更新]：更新上报打点成功，开始关闭软件');
    } catch (error) {
      log.error('[版本更新]：更新上报打点失败', errorJson(error));
      return;
    }
    host.app.quit();
  }
}

export const AppUpgrade = new Upgrade();
