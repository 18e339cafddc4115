import { constants } from 'node:fs';
import { access } from 'node:fs/promises';
import { join } from 'node:path';
import { isDev } from '@/config/devMode';
import { APP_DATA_PATH, APP_EXE_ROOT_PATH } from '@/config/paths';
import { runtimeConfig } from '@/config/runtimeConfig';
import { FolderLog, HttpLog, TalvikLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { getModuleLRUCache } from '@/utils/moduleCache';
import { intervalCustom } from '@/utils/timer';
import { print } from '@/utils/print';
import {
  type DownloadMessage,
  isPlainName,
  isWhole,
  oldModules,
  type PrefixRecord,
  readModules,
} from '@/utils/preload';
import { writeWhole } from '@/utils/writeWhole';
import { remove } from '../system/file/entries';
import { askModuleService, type ModuleEntry } from './moduleService';
import { _createTempDir } from './packageDownload';
import { useDownload } from './useDownload';

/** The folder of all module packages. */
export const DEST = isDev
  ? `${APP_DATA_PATH}/${runtimeConfig.appName}/preload`
  : `${APP_EXE_ROOT_PATH}/resources/app/preload`;

const PERIOD_MS = 300_000;
const SORT_COUNT = 2;

/** The longest pause of a download that fails again and again, in periods. This makes four hours. */
const LONGEST_PAUSE = 48;

export interface LocalModule {
  /** Folder of the version in use. */
  root: string;
  /** Paths of its pages. Empty while this version is not on disk. */
  cacheList: string[];
}

/** An entry that makes no sense is skipped, and the others still count. */
const isModule = (entry: ModuleEntry | null): entry is ModuleEntry => isPlainName(entry?.name);

/** Keeps the school's front-end modules on disk: asks which modules there are, and has the missing ones downloaded. */
export class PreloadHelper {
  private prefixPath: PrefixRecord | Record<string, never> = {};
  /** The version of each module that the school announces. */
  private readonly cacheHash = new Map<string, string>();
  private readonly fileList = getModuleLRUCache();
  /** Versions on disk that have no pages. */
  private readonly emptyCache = new Set<string>();
  /** Versions on disk whose files have been checked in this run. */
  private readonly whole = new Set<string>();
  /** The versions that were requested in this run, with the periods until the next try and the length of the next pause. */
  private readonly asked = new Map<string, { left: number; nextPause: number }>();
  private timer: { cancel(): void } | undefined;
  private scan: Promise<void> | undefined;
  private isFirstQuery = true;

  constructor(
    private readonly options: Readonly<Record<string, string>> = {},
    private readonly download: (message: DownloadMessage) => void = useDownload(),
    private readonly dest = DEST,
  ) {}

  /** Call this at every start of the client, even if no modules are served. */
  async _tidy(): Promise<void> {
    await this._clear();
    await this._getLocalHash();
  }

  _bootstrap(): void {
    void this._request();
    this.start();
  }

  start(): void {
    this.stop();
    this.timer = intervalCustom(() => this._request(), PERIOD_MS);
  }

  stop(): void {
    this.timer?.cancel();
  }

  /** Returns the latest answer of the service, or an empty record before the first answer. */
  _queryPrefix(): PrefixRecord | Record<string, never> {
    if (this.isFirstQuery) {
      this.isFirstQuery = false;
      access(join(this.dest, 'prefix.json'), constants.R_OK).catch((error: NodeJS.ErrnoException) => {
        if (error.code !== 'ENOENT') TalvikLog.error('当前用户无prefix.json操作权限, 错误详情:', error);
      });
    }
    return this.prefixPath;
  }

  async query(moduleName: string, _pageName = ''): Promise<LocalModule> {
    const hash = this.cacheHash.get(moduleName);
    // The package of this version may have come since the last look at the disk.
    if (hash !== undefined && !this.holds(moduleName, hash)) await this._getLocalHash();
    const old = this.fileList.pop(moduleName);
    if (old !== undefined) {
      // If the school goes back to this version, it must be downloaded again.
      this.asked.delete(`${moduleName}/${old}`);
      void this._remove(`${moduleName}/${old}`);
    }
    if (hash === undefined) return { root: `${this.dest}/${moduleName}/`, cacheList: [] };
    return { root: `${this.dest}/${moduleName}/${hash}`, cacheList: this.fileList.get(moduleName, hash) };
  }

  /** Removes old packages if all packages together have grown large. With `trigger`, removes everything. */
  async _clear(trigger = false): Promise<void> {
    try {
      for (const path of trigger ? [this.dest] : await oldModules(this.dest)) await remove(path);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return;
      FolderLog.error(`读取本地文件大小失败, path: ${this.dest}, error: `, error);
    }
  }

  async _remove(name: string): Promise<void> {
    await remove(join(this.dest, name)).catch((error: unknown) => print(error));
  }

  /** Reads which versions are on disk. Calls during a running look share its result. */
  _getLocalHash(): Promise<void> {
    return (this.scan ??= this.readVersions().finally(() => (this.scan = undefined)));
  }

  private async readVersions(): Promise<void> {
    try {
      await _createTempDir(this.dest);
      for (const [name, versions] of await readModules(this.dest)) {
        const current = this.cacheHash.get(name);
        // The cache keeps the versions that were added last, so the version in use is added at the end.
        versions.sort((one, other) => Number(one.hash === current) - Number(other.hash === current));
        for (const { hash, pages } of versions) {
          if (!(await this.isUsable(`${name}/${hash}`))) continue;
          if (pages.length > 0) this.fileList.put(name, hash, pages);
          else this.emptyCache.add(hash);
        }
      }
    } catch (error) {
      TalvikLog.error(this.dest, error);
    }
  }

  /** A damaged version counts as missing: it is downloaded again, and until then its files come from the net. */
  private async isUsable(version: string): Promise<boolean> {
    if (!this.whole.has(version) && (await isWhole(join(this.dest, version)))) this.whole.add(version);
    return this.whole.has(version);
  }

  private holds = (name: string, hash: string): boolean => this.fileList.getLocalKeys(name).includes(hash);

  /** Asks which modules there are, and has the missing ones downloaded. */
  async _request(): Promise<void> {
    const answer = await askModuleService(this.options).catch((error: unknown) => {
      HttpLog.error(`PreloadHelper _request函数请求Talvik服务发生错误，错误详情 -----> ${errorJson(error)}`);
    });
    if (!answer) return;
    if (answer.errNo) {
      HttpLog.error(`PreloadHelper _request函数请求Talvik服务数据响应异常，异常码${answer.errNo}`);
    }
    const { data } = answer;
    if (!data) return;
    TalvikLog.info('----- Talvik请求结果 modules --------', data.modules);
    await this._getLocalHash();
    const prefixes: PrefixRecord = { host: data.host ?? '', prefix_path: data.prefix_path ?? '' };
    const entries = Object.values(data.modules ?? {}).filter(isModule);
    if (entries.length >= SORT_COUNT) entries.sort((one, other) => (other.priority ?? 0) - (one.priority ?? 0));
    for (const { name, host = '', prefix_path = '', routes, resources } of entries) {
      prefixes[name] = { host, prefix_path, routes: Object.values(routes ?? {}) };
      this._diff(resources, name);
    }
    this.prefixPath = prefixes;
    await this._writePrefix();
  }

  _diff(resources: ModuleEntry['resources'], name: string): void {
    const { hash = '', url = '' } = resources ?? {};
    if (!isPlainName(hash)) return;
    this.cacheHash.set(name, hash);
    const version = `${name}/${hash}`;
    if (this.holds(name, hash) || this.emptyCache.has(hash) || !this.isDue(version)) return;
    TalvikLog.info('向子进程发送消息内容: ', { url, name, hash });
    this.download({ type: 'all', params: { tarURL: url, dest: this.dest, filename: name, hash } });
  }

  /**
   * Called once in each period in which the version is missing. The download process does not report failures, so such a
   * version is requested again, after pauses that grow from one period to the longest.
   */
  private isDue(version: string): boolean {
    const { left, nextPause } = this.asked.get(version) ?? { left: 0, nextPause: 1 };
    if (left > 1) {
      this.asked.set(version, { left: left - 1, nextPause });
      return false;
    }
    this.asked.set(version, { left: nextPause, nextPause: Math.min(2 * nextPause, LONGEST_PAUSE) });
    return true;
  }

  async _writePrefix(): Promise<void> {
    try {
      await access(this.dest, constants.W_OK);
    } catch {
      TalvikLog.error(`${this.dest} 暂无写入权限, 检查当前用户是否为Admin`);
      return;
    }
    await writeWhole(join(this.dest, 'prefix.json'), JSON.stringify(this.prefixPath)).catch((error: unknown) =>
      print('写入prefix.json错误详情:  ', error),
    );
  }
}
