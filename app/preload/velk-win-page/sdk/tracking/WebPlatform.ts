import { md5 } from '@noble/hashes/legacy.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { hybrid } from '../bridge';
import { Beacons, mapFields } from './Beacons';
import { kernelOf, networkOf, platformOf, systemVersionOf } from './deviceFacts';
import { recEncode } from './masking';
import { ask, request } from './request';
import { settings } from './settings';
import type { Fields, SdkConfig } from './types';

const NATIVE_LOG = 'krvTrackerStatisticsAction';
const PREFIX = '__vd_';

/** The hosting app fills these in itself. */
const OF_THE_APP = new Set(
  'name time act tag sid seq ts ht paid un eventAction operator appVer sysVer display model network v i fr sz c aid av l_ad l'.split(
    ' ',
  ),
);

/** The address of a file on the rule host. Each file has a variant for development. */
export const ruleHostFile = (origin: string | null | undefined, name: string, env: SdkConfig['env']): string =>
  `${origin || settings.ruleOrigin}/stats/${name}${env === 'development' ? '.test' : ''}.json?t=${Date.now()}`;

function deviceTraits(): unknown[] {
  try {
    return [navigator.platform, navigator.appName, navigator.userAgent, screen.availWidth, screen.availHeight];
  } catch {
    return ['other', 'unknown', 'unknown', '750', '1240'];
  }
}

/** Stores values, knows the device, and sends records through the hosting app or as beacons. */
export class WebPlatform {
  readonly request = request;
  /** Values that the page's storage has refused because it is full or forbidden. */
  private readonly unstored = new Map<string, string>();
  private readonly beacons = new Beacons();
  private appLogs = false;
  private isEncoding: Promise<boolean> | undefined;

  setStore(key: string, value: string): void {
    try {
      localStorage.setItem(PREFIX + key, value);
      this.unstored.delete(key);
    } catch {
      this.unstored.set(key, value);
    }
  }

  getStore(key: string): string | null {
    try {
      return this.unstored.get(key) ?? localStorage.getItem(PREFIX + key);
    } catch {
      return null;
    }
  }

  async getCUID(): Promise<string> {
    const stored = this.getStore('cuid');
    if (stored) return stored;
    const cuid = bytesToHex(md5(utf8ToBytes([...deviceTraits(), Date.now(), Math.random()].join('-'))));
    this.setStore('cuid', cuid);
    return cuid;
  }

  async getSystemInfo() {
    const agent = navigator.userAgent;
    return {
      system: `${platformOf(agent)} ${systemVersionOf(agent)}`,
      screenWidth: screen.availWidth,
      screenHeight: screen.availHeight,
      browser: kernelOf(agent, (document as { documentMode?: number }).documentMode),
    };
  }

  getNetworkInfo = async () => ({ networkType: networkOf(navigator.userAgent) });

  /** Returns whether the hosting app accepts records. Never settles if there is no hosting app. */
  async probeNative(): Promise<boolean> {
    try {
      const answer = (await hybrid(NATIVE_LOG, {})) as { isSuc?: boolean } | undefined;
      return (this.appLogs = Boolean(answer?.isSuc));
    } catch (error) {
      console.warn('native logging probe failed', error);
      return false;
    }
  }

  async sendLog({ url, env, data, logH5Flag }: Pick<SdkConfig, 'env' | 'logH5Flag'> & { url?: string; data: Fields }) {
    if (this.appLogs && !logH5Flag) return this.sendByNative(data);
    if (!url) throw new Error('started without a configuration');
    this.beacons.send(url, await this.dataEncode(data, env));
  }

  async sendByNative(record: Fields): Promise<void> {
    const params = Object.fromEntries(
      Object.entries(record).filter(([key, value]) => value === null || !OF_THE_APP.has(key)),
    );
    await hybrid(NATIVE_LOG, { event: record.name, actionType: record.act || 'view', params }).catch(
      (error: unknown) => {
        console.warn('h5随端上报失败', error);
        throw error;
      },
    );
  }

  /** Every record waits for the switch, which is read once. Thus all records of a page are encoded, or none. */
  async dataEncode(record: Fields, env: SdkConfig['env']): Promise<Fields> {
    this.isEncoding ??= this.getSwitchState(ruleHostFile(this.getStore('ruleDomain'), 'EncodeSwitch', env));
    return (await this.isEncoding) ? mapFields(record, recEncode) : record;
  }

  async getSwitchState(url: string): Promise<boolean> {
    try {
      const { state = 0 } = (await ask({ url })) as { state?: unknown };
      return Number(state) !== 0;
    } catch (error) {
      console.warn('get switch error', error);
      return false;
    }
  }
}
