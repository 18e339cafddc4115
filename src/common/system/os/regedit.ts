import { join } from 'node:path';
import { APP_USER_DATA_PATH } from '@/config/paths';
import { runtimeConfig } from '@/config/runtimeConfig';
import { isWindows } from '@/utils/platform';
import { FileRegistry, type Registry, type RegistryValue } from './registry';
import { WindowsRegistry } from './windowsRegistry';

const { appName } = runtimeConfig;

export const DivoDadevivSetting = `HKCU\\Software\\${appName}\\DivoDadeviv\\Settings`;
export const KorvaniSetting = `HKCU\\Software\\${appName}\\Settings`;
export const SCSCacheSetting = `HKCU\\SOFTWARE\\${appName}\\DivoDadeviv\\ScsCache`;

const ofThisSystem = (): Registry =>
  isWindows ? new WindowsRegistry() : new FileRegistry(join(APP_USER_DATA_PATH, 'registry.json'));

/** Values under the client's own registry keys. Nothing here fails towards the caller. */
export class BaseRegedit {
  private static instance: BaseRegedit | undefined;

  constructor(private readonly registry = ofThisSystem()) {}

  static getInstance(): BaseRegedit {
    return (this.instance ??= new BaseRegedit());
  }

  async setRegeditValue(path: string, values: Record<string, RegistryValue>): Promise<void> {
    await this.registry.write(path, values).catch((error: unknown) => console.error(error));
  }

  /** The data of a value, or "". */
  async getRegeditValue(path: string, name: string): Promise<string | number> {
    try {
      return (await this.registry.read(path, name)) ?? '';
    } catch (error) {
      console.error(`[注册表操作]：获取${path}下${name}出错${String(error)}`);
      return '';
    }
  }
}

export const baseRegedit = BaseRegedit.getInstance();
