import { dirname, join } from 'node:path';
import { freeMegabytes } from '@/addons/natives/disk';
import { discard } from '@/common/system/archive';
import { APP_USER_LOCAL_TEMP_PATH } from '@/config/paths';
import {
  PCIgnoreSourceType,
  permanentContainerSourceType,
  sourceNameNoMap,
  WhenErrorIgnoreSource,
} from '@/config/sourceType';
import { memoryData } from '@/data/memoryData';
import { TEMP_SUB_PATH_ENUM } from '@/enum/paths';
import { MemoryKey } from '@/enum/storeKeys';
import { CoursewareLog as log } from '@/logger';
import { decryptoAISource, handleHDSource } from './afterUnpacking';
import * as sourceHandle from './sourceHandle';
import type {
  LayoutOptions,
  RoomId,
  RoomPaths,
  RuntimeContainerConf,
  SourcePathEntry,
  ZipDoneRecord,
  ZipItem,
} from './types';

const { H5SOURCE, AI, UI_CONFIG, COCOS } = sourceNameNoMap;
const { findSourceFromCode, folderPath, isCocos, isHD, isSource } = sourceHandle;

/** The layout of a room before `formatSourceData` has set one. */
const firstLayout: LayoutOptions = { hdSourceCopy: true, reSourceSplit: false };

/** Knows the folder of each package of course-ware, and the packages of each room. */
export class SourceManager {
  private static instance: SourceManager | undefined;

  readonly zipPath: string;
  readonly lecturePath: string;
  /** Both maps use the room's id as text. They hold several rooms, because their downloads can run at the same time. */
  private readonly paths = new Map<string, RoomPaths>();
  private readonly layouts = new Map<string, LayoutOptions>();

  constructor(readonly cacheRootPath = APP_USER_LOCAL_TEMP_PATH) {
    this.zipPath = join(cacheRootPath, TEMP_SUB_PATH_ENUM.DOWNLOAD);
    this.lecturePath = join(cacheRootPath, TEMP_SUB_PATH_ENUM.LECTURE);
  }

  static getInstance(): SourceManager {
    return (this.instance ??= new SourceManager());
  }

  isPremanent = (type: number): boolean => permanentContainerSourceType.includes(type);
  checkSourceTypeErrorCanIgnore = (type: number): boolean => WhenErrorIgnoreSource.includes(type);
  queryContainerNameByType = sourceHandle.queryContainerNameByType;
  /** @offered */
  querySourceTypeByAlias = sourceHandle.querySourceTypeByAlias;
  makeHDPath = (id: RoomId): string => sourceHandle.hdFolder(this.lecturePath, id);

  /** Returns the packages that this client needs, with their places. Does not change the layout of the room. */
  layOut(list: unknown, id?: RoomId, options?: LayoutOptions): ZipItem[] {
    const items = sourceHandle
      .itemsOf(list)
      .filter((item) => !PCIgnoreSourceType.includes(sourceHandle.sourceTypeOf(item)));
    return sourceHandle.formatSourceData(items, this.zipPath, this.lecturePath, id, options);
  }

  /** Like `layOut`, but also sets the layout of the room to these options. */
  formatSourceData(list: unknown, id?: RoomId, options: LayoutOptions = {}): ZipItem[] {
    if (sourceHandle.itemsOf(list).length > 0) this.layouts.set(`${id}`, options);
    return this.layOut(list, id, options);
  }

  /** Adds finished packages to the folders of a room, and returns all folders of the room. */
  cacheSourceTypePath(records: readonly ZipDoneRecord[], id?: RoomId): RoomPaths {
    if (id === undefined || id === '') {
      log.error('cacheSourceTypePath no id input!!!');
      return {};
    }
    const { hdSourceCopy, reSourceSplit } = this.layoutOf(id);
    const paths = { ...this.getSourceTypePathCache(id) };
    for (const { sourceType, sourceTypeName, sourceRootPath, unzipPath, resourceSplitConfig } of records) {
      if (isHD(sourceType)) continue;
      const path = isSource(sourceType) ? sourceRootPath : unzipPath;
      const entry: SourcePathEntry = { path, sourceTypeName, sourceType, resourceSplitConfig };
      if (sourceType === H5SOURCE) {
        entry.resourceSplitConfig = reSourceSplit;
        if (reSourceSplit) entry.path = folderPath(sourceRootPath, `${H5SOURCE}`);
      }
      paths[sourceType] = entry;
    }
    if (!hdSourceCopy) paths.HD = { path: this.makeHDPath(id), sourceTypeName: 'HD', sourceType: 0 };
    this.paths.set(`${id}`, paths);
    return paths;
  }

  getSourceTypePathCache(id: RoomId | null | undefined): RoomPaths | undefined {
    return this.paths.get(`${id}`);
  }

  /** Returns the containers of a room, sorted by source type. */
  getNowRuntimeContainerConf(id: RoomId | null | undefined): RuntimeContainerConf[] {
    const paths = this.getSourceTypePathCache(id) ?? {};
    const { hdSourceCopy = false, reSourceSplit = false } = this.layoutOf(id);
    const containers = Object.values(paths as Record<string, SourcePathEntry>).flatMap((entry) => {
      const pair = findSourceFromCode(entry.sourceType);
      if (pair === undefined) return [];
      const container = { ...entry, containerName: this.queryContainerNameByType(entry.sourceType) };
      const resources = paths[pair]?.path;
      // If resources are split by interaction, they may all come later. The container then gets their future folder.
      if (!isCocos(entry.sourceType)) {
        return { ...container, resourcePath: resources ?? folderPath(dirname(entry.path)) };
      }
      return {
        ...container,
        resourcePath: resources ?? (reSourceSplit ? folderPath(this.lecturePath, `${id}`, `${H5SOURCE}`) : ''),
        ...(paths.HD && { HDSourcePath: paths.HD.path }),
        hdSourceCopy,
        resourceSplitConfig: reSourceSplit,
      };
    });
    log.info('getNowRuntimeContainerConf', containers);
    return containers;
  }

  makeSourcePathData2FE(
    records: readonly ZipDoneRecord[],
    id?: RoomId,
  ): { uiPackagePath: string; AIModelPath: string } {
    const paths = this.getSourceTypePathCache(id);
    const folderOf = (type: number): string =>
      (paths ? paths[type]?.path : records.find(({ sourceType }) => sourceType === type)?.unzipPath) ?? '';
    const AIModelPath = folderOf(AI);
    if (AIModelPath) memoryData.set(MemoryKey.AIModelPath, AIModelPath);
    return { uiPackagePath: folderOf(UI_CONFIG), AIModelPath };
  }

  /** Returns whether the folder could be read, even if some of its files could not be deciphered. */
  async handleAISource(folder: string): Promise<boolean> {
    return (await this.decipher(folder)) !== undefined;
  }

  async decryptAISource(folder: string): Promise<'success' | 'failed'> {
    return (await this.decipher(folder)) ?? 'failed';
  }

  async handleCocosAsset(records: readonly ZipDoneRecord[]): Promise<void> {
    const cocos = records.find(({ sourceType }) => sourceType === COCOS);
    if (!cocos || !this.layoutOf(cocos.tag_id).hdSourceCopy) return;
    const packages = records.filter(({ sourceType }) => isHD(sourceType));
    await handleHDSource(packages, cocos);
  }

  /** Removes all packages from the disk. The rooms keep their recorded paths. */
  async removeSourceCache(): Promise<void> {
    await discard(this.lecturePath);
    await discard(this.zipPath);
  }

  /** Returns the free megabytes on the disk, or `whenUnknown` if they cannot be read. */
  getCacheDiskSpace(whenUnknown = 0): number {
    try {
      return freeMegabytes(this.cacheRootPath);
    } catch (error) {
      log.error('getCacheDiskSpace', (error as Error).message);
      return whenUnknown;
    }
  }

  private layoutOf(id: RoomId | null | undefined): LayoutOptions {
    return this.layouts.get(`${id}`) ?? firstLayout;
  }

  private decipher(folder: string): Promise<'success' | 'failed' | undefined> {
    return decryptoAISource(folder).catch((error: Error) => void log.error(' AI解密失败 ', error.message));
  }
}

export const sourceManager = SourceManager.getInstance();
