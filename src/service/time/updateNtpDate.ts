import { DIRECTORY_PORTAL, NTP_SERVERS, SEARCH_PORTAL } from '@/apis';
import { urlLibRequest } from '@/common/network/simple/urlLibRequest';
import { CORE_DOMAIN } from '@/config/coreConfig';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { UpdateSystemTimeLog } from '@/logger';
import { dateFormat } from '@/utils/date';
import { errorJson } from '@/utils/errors';
import { isMac } from '@/utils/platform';
import { clockRunner } from './clockRunner';
import { askNtp } from './ntp';

/** The day on which this client was built, such as "2026-01-31". The build puts it in. */
declare const BUILD_DATE: string;
export const builtAt = Date.parse(BUILD_DATE);

/** Sites whose answers contain the time, in the order in which they are asked. */
const testUrl: readonly string[] = [SEARCH_PORTAL, DIRECTORY_PORTAL, CORE_DOMAIN[0]];

/** How many of these sites are tried before the time servers. */
const MAX_COUNTER = 3;

/** Two hours. The client sets a system clock that is further off. */
const DIFF_TIME = 7_200_000;

const realParts = {
  sites: testUrl,
  servers: NTP_SERVERS,
  runner: clockRunner,
  isMac,
  builtAt,
};

/** The commands that set the system clock, in local time. */
const clockCommands = (date: Date, forMac: boolean): string[] =>
  forMac
    ? [`sudo date ${dateFormat(date, 'MMDDHHmmYYYY.ss')}`]
    : [`cmd /c date ${dateFormat(date, 'YYYY-MM-DD')}`, `cmd /c time ${dateFormat(date, 'HH:mm:ss')}`];

/** Finds out once how far the system clock is off, and sets it if that is more than two hours. */
export class UpdateNtpDate {
  /** Index of the site that is asked now. */
  private counter = 0;
  private readonly parts: typeof realParts;

  constructor(parts: Partial<typeof realParts> = {}) {
    this.parts = { ...realParts, ...parts };
  }

  _bootstrap(): Promise<void> {
    return this._getNetWorkTime(this.parts.sites[this.counter]);
  }

  async _getNetWorkTime(url: string): Promise<void> {
    let answer;
    try {
      answer = await urlLibRequest._request(url);
    } catch (error) {
      this.counter++;
      UpdateSystemTimeLog.error(`获取network time error, error detail: ${errorJson(error)}`);
      return this.counter < MAX_COUNTER ? this._getNetWorkTime(this.parts.sites[this.counter]) : this._getNtpTime();
    }
    UpdateSystemTimeLog.info(`network url ---${url}`);
    if (answer.status === 200) await this._diff(answer.headers.date, { isProven: url.startsWith('https:') });
  }

  async _getNtpTime(): Promise<void> {
    let date;
    try {
      date = await askNtp(this.parts.servers);
    } catch (error) {
      UpdateSystemTimeLog.error(`获取NtpTime失败, error detail: ${errorJson(error)}`);
      return;
    }
    await this._diff(date, { isProven: false });
  }

  /** The answers of websites are proven by their certificates. Those of time servers can come from anybody. */
  async _diff(date: string | Date | undefined, { isProven = true } = {}): Promise<void> {
    const network = new Date(date ?? NaN);
    const local = new Date();
    const offset = network.getTime() - local.getTime();
    if (Number.isNaN(offset)) return;
    memoryData.set(MemoryKey.ntpDiffTime, offset);
    UpdateSystemTimeLog.info(`NTP时间：${dateFormat(network)} 本地时间：${dateFormat(local)}, 时间差:${offset}`);
    if (Math.abs(offset) <= DIFF_TIME) return;
    if (isProven || this.isImpossible(local, network)) await this.setClock(network, local);
  }

  /**
   * Whether the system clock must be wrong, and the other time need not be. No clock can be right that stands before the
   * client was built. It also hides the websites, whose certificates are not valid yet at that time.
   */
  private isImpossible(local: Date, network: Date): boolean {
    const { builtAt } = this.parts;
    return local.getTime() < builtAt && network.getTime() >= builtAt;
  }

  private async setClock(network: Date, local: Date): Promise<void> {
    let isSet = true;
    for (const command of clockCommands(network, this.parts.isMac)) {
      try {
        const output = await this.parts.runner.run(command);
        const times = `NTP时间：${dateFormat(network)} 本地时间：${dateFormat(local)}`;
        UpdateSystemTimeLog.info(`校准时间成功 stdout ${output},${times}`);
      } catch (error) {
        isSet = false;
        UpdateSystemTimeLog.error('校准时间失败', error);
      }
    }
    // If only one of the two commands worked, the clock is still wrong.
    if (!isSet) return;
    memoryData.set(MemoryKey.ntpDiffTime, 0);
    memoryData.set(MemoryKey.ServerDiffTime, 0);
  }
}

export const updateNtpDate = new UpdateNtpDate();
