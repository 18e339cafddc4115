// Values under the client's own keys of the Windows registry; elsewhere a file stands for the registry.
import { execFile } from 'node:child_process';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { APP_USER_DATA_PATH } from '@/config/paths';
import { runtimeConfig } from '@/config/runtimeConfig';
import { StoreFile } from '@/data/storeFile';
import { registryValues, systemProgram } from '@/shell/system/windows';
import { isWindows } from '@/utils/platform';

const { appName } = runtimeConfig;

export const DivoDadevivSetting = `HKCU\\Software\\${appName}\\DivoDadeviv\\Settings`;
/** @offered */
export const KorvaniSetting = `HKCU\\Software\\${appName}\\Settings`;
export const SCSCacheSetting = `HKCU\\SOFTWARE\\${appName}\\DivoDadeviv\\ScsCache`;

export interface RegistryValue {
  value: string | number;
  /** "REG_SZ", "REG_QWORD" */
  type: string;
}

export interface Registry {
  /** Returns the data of a value, or nothing when the key or the value is missing. */
  read(path: string, name: string): Promise<string | number | undefined>;
  write(path: string, values: Record<string, RegistryValue>): Promise<void>;
}

/** Stands for the registry where the system has none. As in the registry, upper and lower case are the same. */
export class FileRegistry implements Registry {
  private readonly file: StoreFile;

  constructor(path: string) {
    this.file = new StoreFile(path);
  }

  async read(path: string, name: string): Promise<string | number | undefined> {
    return (this.file.get(keyOf(path, name)) as RegistryValue | undefined)?.value;
  }

  async write(path: string, values: Record<string, RegistryValue>): Promise<void> {
    for (const [name, value] of Object.entries(values)) this.file.put(keyOf(path, name), { ...value });
    if (!this.file.save()) throw new Error('the registry file cannot be written');
  }
}

const keyOf = (path: string, name: string): string => `${path}\\${name}`.toLowerCase();

const execute = promisify(execFile);

/** Runs the system's registry program and returns what it prints. */
const runReg = async (args: string[]): Promise<Buffer> =>
  (await execute(systemProgram('reg.exe'), args, { encoding: 'buffer', windowsHide: true })).stdout;

/** The program's exit code when the key or the value does not exist. */
const MISSING = 1;

/** The registry of the current user. */
export class WindowsRegistry implements Registry {
  constructor(private readonly run = runReg) {}

  async read(path: string, name: string): Promise<string | number | undefined> {
    let output: Buffer;
    try {
      output = await this.run(['query', path, '/v', name]);
    } catch (error) {
      if ((error as { code?: unknown }).code === MISSING) return undefined;
      throw error;
    }
    const [found] = registryValues(output);
    return found && (/^REG_[DQ]WORD$/.test(found.type) ? Number(found.data) : found.data);
  }

  async write(path: string, values: Record<string, RegistryValue>): Promise<void> {
    for (const [name, { value, type }] of Object.entries(values)) {
      await this.run(['add', path, '/v', name, '/t', type, '/d', String(value), '/f']);
    }
  }
}

const ofThisSystem = (): Registry =>
  isWindows ? new WindowsRegistry() : new FileRegistry(join(APP_USER_DATA_PATH, 'registry.json'));

/** Reads and writes registry values. Failures go to the console, never to the caller. */
export class BaseRegedit {
  private static instance: BaseRegedit | undefined;

  constructor(private readonly registry = ofThisSystem()) {}

  static getInstance(): BaseRegedit {
    return (this.instance ??= new BaseRegedit());
  }

  async setRegeditValue(path: string, values: Record<string, RegistryValue>): Promise<void> {
    await this.registry.write(path, values).catch((error: unknown) => console.error(error));
  }

  /** Returns the data of a value, or "". */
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
