import { readFile } from 'node:fs/promises';
import { GRAY_SWITCH_KEYS } from '@/config/businessConfig';
import { IAPMToolPointName } from '@/enum/common';
import { host, type PageRequest, type PageResponse } from '@/shell';
import { findFile } from '@/service/localServer';
import { isObject } from '@/utils/kinds';
import { print } from '@/utils/print';
import type { ModuleRoutes, PrefixRecord } from '@/utils/preload';
import { apmTool } from '../monitor';
import { ApmSwitchMatch } from '../network/switches/apmSwitchMatch';
import { parseModuleAddress } from './moduleAddress';
import { TALVIK_APPID } from './moduleService';
import { type LocalModule, PreloadHelper } from './PreloadHelper';

interface TalvikConfig {
  open?: boolean;
  /** Modules that always come from the net. */
  modules?: string[];
}

interface LocalFile {
  local: string;
  mimeType: string;
}

/** With this application id, pupils need no switch of their own. */
const OPEN_TO_ALL = 'pcvelkinora';
const POLL_MS = 1000;

const pictureOrFont = /.(?:png|jpg|jpeg|gif|svg|woff|woff2|ttf|otf)/i;

/** The store holds the configuration as JSON text, or an empty record if the school has none. */
function talvikConfigOf(stored: unknown): TalvikConfig {
  try {
    const all: unknown = typeof stored === 'string' ? JSON.parse(stored) : stored;
    const own = isObject(all) ? all[TALVIK_APPID] : undefined;
    return isObject(own) && isObject(own.talvik) ? { ...own.talvik } : {};
  } catch {
    return {};
  }
}

/** Serves the files of front-end modules from disk, where the school's configuration allows it. */
export class LocalLoadManager {
  private static instance: LocalLoadManager | undefined;

  initProtocolDone = false;
  /** Set only once, so that the addresses stay the same until the client ends. */
  private appConfig: PrefixRecord | undefined;
  private talvikConfig: TalvikConfig = {};
  private readonly _onlineMapping = new Map<string, LocalFile>();

  constructor(private readonly preloadHelper = new PreloadHelper()) {}

  static getInstance(): LocalLoadManager {
    return (this.instance ??= new LocalLoadManager());
  }

  /** Call this when the home page has loaded and the school's configuration is there. */
  async init(): Promise<void> {
    print('LocalLoadManager init');
    await this.preloadHelper._tidy();
    const { PC_GLOBAL_CONFIG, PC_OFFLINE_RESOURCES } = GRAY_SWITCH_KEYS;
    const isInGray = ApmSwitchMatch.getConfigFromLocalData(PC_OFFLINE_RESOURCES) === 1;
    this.talvikConfig = talvikConfigOf(ApmSwitchMatch.getConfigFromLocalData(PC_GLOBAL_CONFIG));
    if (!this.talvikConfig.open || (TALVIK_APPID !== OPEN_TO_ALL && !isInGray)) return;
    this.preloadHelper._bootstrap();
    this._queryPrefix();
  }

  /** Call this when the host is ready. */
  _initProtocol(): void {
    host.session.handleScheme('preloadcached', (request) => this.answer(request));
    this.initProtocolDone = true;
  }

  // @offered: the next two.
  _start = (): void => this.preloadHelper.start();
  _stop = (): void => this.preloadHelper.stop();

  _queryPrefix(): void {
    const record = this.preloadHelper._queryPrefix();
    if (record.prefix_path) this.appConfig = record as PrefixRecord;
    else setTimeout(() => this._queryPrefix(), POLL_MS).unref();
  }

  prefixMatch(url = ''): boolean {
    return this.initProtocolDone && this.appConfig !== undefined && url.includes(this.appConfig.prefix_path);
  }

  /** Returns the address at which the file is served from disk, or "" if it comes from the net. */
  async urlReplace(url = ''): Promise<string> {
    if (!url.startsWith('https')) return '';
    const address = url.split('#')[0];
    const file = await this.findOnDisk(address);
    if (!file) return '';
    this._onlineMapping.set(address, file);
    this._log(file.module, file.local);
    return url.replace('https', 'preloadcached');
  }

  _parseUrl(url: string): ReturnType<typeof parseModuleAddress> {
    return parseModuleAddress(url, this.appConfig?.prefix_path ?? '');
  }

  _getLocalModuleInfo(module: string, page: string): Promise<LocalModule> {
    return this.preloadHelper.query(module, page);
  }

  /** Returns the address of a module's page, or "" if there is none. @offered */
  _entry(module: string, page: string): string {
    const { appConfig } = this;
    const own = appConfig?.[module] as ModuleRoutes | undefined;
    const route = own?.routes?.find((text) => text.includes(page));
    if (!appConfig || !own || route === undefined) return '';
    const { host: origin, prefix_path } = own.host || own.prefix_path ? own : appConfig;
    return origin + prefix_path + route;
  }

  /** Finds the file for an address below the prefix, in the folder of the module's current version. */
  private async findOnDisk(url: string): Promise<(LocalFile & { module: string }) | undefined> {
    const { module, page, pathStr, fileName, mimeType } = await this._parseUrl(url);
    if (pathStr.length === 0 || this.talvikConfig.modules?.includes(module)) return undefined;
    const { root, cacheList } = await this._getLocalModuleInfo(module, page);
    const found = cacheList.length > 0 ? await findFile(root, [...pathStr, fileName].join('/')) : null;
    return found ? { module, local: found.path, mimeType } : undefined;
  }

  /** Finds a picture or font that lies beside a style served from disk. A query counts as part of the file's name. */
  async _findImageInCss(url: string): Promise<string> {
    const [, rest = ''] = url.split(this.appConfig?.prefix_path ?? '\0');
    const [, module, ...asset] = rest.split('/');
    if (!module) return '';
    const { root } = await this._getLocalModuleInfo(module, '');
    return (await findFile(root, asset.join('/')))?.path ?? '';
  }

  private async answer({ url }: PageRequest): Promise<PageResponse | null> {
    const file = await this.fileFor(url.split('#')[0]);
    const body = file && (await readFile(file.local).catch(() => undefined));
    if (!body) return null;
    const { local, mimeType } = file;
    return {
      status: 200,
      headers: {
        Location: encodeURI(local),
        'Cache-Control': 'no-cache',
        'Access-Control-Allow-Origin': '*',
        'Access-Control-Allow-Credential': 'true',
        'Content-Type': mimeType || 'text/html; charset=utf-8',
      },
      body,
    };
  }

  /**
   * Scripts and styles served from disk load the files beside them directly under this scheme, without `urlReplace`.
   * The current version is searched first, because the version that `urlReplace` has found may have been deleted.
   */
  private async fileFor(url: string): Promise<LocalFile | undefined> {
    const online = url.replace('preloadcached', 'https');
    const present = pictureOrFont.test(url) ? await this.besideStyle(url) : await this.findOnDisk(online);
    return present ?? this._onlineMapping.get(online);
  }

  private async besideStyle(url: string): Promise<LocalFile | undefined> {
    const local = await this._findImageInCss(url);
    const { typeOf } = await import('./mediaType');
    return local ? { local, mimeType: typeOf(url) } : undefined;
  }

  private _log(module: string, page: string): void {
    apmTool._log2APMV2({ point: IAPMToolPointName.TALVIK_USED_MODULE, appid: TALVIK_APPID, module, page });
  }
}
