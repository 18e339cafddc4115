// The meaning of source type numbers, and the folders of packages that follow from them.
import { join, sep } from 'node:path';
import { uniqBy } from 'lodash-es';
import { sourceNameNoMap, sourceTypeConfig, sourceTypeRangeMap, UNKNOWN_SOURCE_TYPE } from '@/config/sourceType';
import { listOf, valuesOf } from '@/enum/answers';
import { ContainerName } from '@/enum/baseContainer';
import { isObject } from '@/utils/kinds';
import { isPlainName } from '@/utils/preload';
import type { LayoutOptions, ResourceItem, RoomId, ZipItem } from './types';

type Range = keyof typeof sourceTypeRangeMap;

const { H5SOURCE, COCOS, COCOSAI, CONTAINER_SHULT_GRID } = sourceNameNoMap;

/** Each range of source types for the code of containers, with the range for their resources. */
const pairs = [
  ['CODE', 'SOURCE'],
  ['VELK_CODE', 'VELK_SOURCE'],
  ['COLLAGE_CODE', 'COLLAGE_SOURCE'],
] as const;

const containerNames: Readonly<Record<number, ContainerName>> = {
  [COCOS]: ContainerName.courseContainer,
  [COCOSAI]: ContainerName.courseContainer,
  [CONTAINER_SHULT_GRID]: ContainerName.shultContainer,
  [sourceNameNoMap.CONTAINER_VELK_PYTHON]: ContainerName.velkContainer,
  [sourceNameNoMap.CONTAINER_NOBOOK]: ContainerName.nobookContainer,
  [sourceNameNoMap.CONTAINER_GGB]: ContainerName.ggbContainer,
  [sourceNameNoMap.CONTAINER_COLLAGE]: ContainerName.collage,
};

const isIn = (range: Range, type: number): boolean =>
  type >= sourceTypeRangeMap[range][0] && type <= sourceTypeRangeMap[range][1];

export const isHD = (type: number): boolean => isIn('HD', type) || isIn('HD2', type);
export const isSource = (type: number): boolean => type === H5SOURCE || pairs.some(([, range]) => isIn(range, type));
export const isCode = (type: number): boolean => pairs.some(([range]) => isIn(range, type));
export const isCocos = (type: number): boolean => type === COCOS || type === COCOSAI;

/** Returns the source type of a container's resources, or nothing if `type` is not a container. */
export function findSourceFromCode(type: number): number | undefined {
  if (isCocos(type)) return H5SOURCE;
  if (type === CONTAINER_SHULT_GRID) return type;
  const pair = pairs.find(([code]) => isIn(code, type));
  return pair && type - sourceTypeRangeMap[pair[0]][0] + sourceTypeRangeMap[pair[1]][0];
}

export const querySourceRangeNameByType = (type: number): Range | undefined =>
  (Object.keys(sourceTypeRangeMap) as Range[]).find((range) => isIn(range, type));

export const queryContainerNameByType = (type: number): string =>
  containerNames[type] ?? (isCode(type) ? `CODE_${type}` : '');

/** Returns the type with this name, such as "UI_CONFIG" or "CODE_115". @offered */
export function querySourceTypeByAlias(alias: string): number | undefined {
  if (Object.hasOwn(sourceNameNoMap, alias)) return sourceNameNoMap[alias as keyof typeof sourceNameNoMap];
  const [, number] = /^(?:CODE|SOURCE)_(\d+)$/.exec(alias) ?? [];
  return number === undefined ? undefined : Number(number);
}

const sourceTypeNameOf = (type: number): string =>
  sourceTypeConfig[type as keyof typeof sourceTypeConfig] ?? querySourceRangeNameByType(type) ?? 'common';

/**
 * Returns the packages in a list that a page has sent. An entry that is not a record counts as a package without data.
 */
export const itemsOf = (list: unknown): ResourceItem[] => valuesOf(list).map((item) => (isObject(item) ? item : {}));

export const sourceTypeOf = (item: ResourceItem): number => Number(item.sourceType) || UNKNOWN_SOURCE_TYPE;

export const digestOf = (item: ResourceItem): string | undefined => item.digest || item.md5;

/** Returns a path that ends with a separator, because containers append names to it. */
export const folderPath = (...names: string[]): string => join(...names) + sep;

export const hdFolder = (lecturePath: string, id: RoomId): string => folderPath(lecturePath, `${id}`, `HD_${id}`);

const isSegment = (name: unknown): boolean => Number.isFinite(name) || isPlainName(name);

/** Returns the addresses of a package, the best one first. */
export function urlsOf({ url, cdnUrlList }: Pick<ResourceItem, 'url' | 'cdnUrlList'>): unknown[] {
  const mirrors = listOf<unknown>(cdnUrlList).map((mirror) => (isObject(mirror) ? mirror.url : mirror));
  const usable = mirrors.filter(Boolean);
  return usable.length > 0 ? usable : [url];
}

const noPlaces = { targetPath: '', fileName: '', fullPath: '', targetUnzipPath: '', sourceRootPath: '' };

export function formatSourceData(
  items: readonly ResourceItem[],
  zipPath: string,
  lecturePath: string,
  id: RoomId = '',
  { hdSourceCopy, reSourceSplit }: LayoutOptions = {},
): ZipItem[] {
  return items.map((item) => {
    const { tid, resourceSize } = item;
    const [sourceType, digest] = [sourceTypeOf(item), digestOf(item)];
    const isSplit = Boolean(reSourceSplit) && isSource(sourceType);
    const isShared = !hdSourceCopy && isHD(sourceType);
    const sourceTypeName = sourceTypeNameOf(sourceType);
    const extData = { ...item, sourceType, sourceTypeName, unzipRemovePath: !isShared, tag_id: id ?? '' };
    const facts = { url: urlsOf(item), tid, resourceSplitConfig: reSourceSplit, resourceSize, extData };
    // A list in the old format may be split by interaction, too. It has packages that belong to no interaction.
    const name = (isSplit || isShared) && `${tid ?? ''}` !== '' ? tid : digest;
    if (!isSegment(id) || !isPlainName(digest) || !isSegment(name)) {
      return { ...facts, ...noPlaces, isRefused: true };
    }
    const room = join(lecturePath, `${id}`);
    const own = isSplit ? join(room, `${sourceType}`, `${name}`) : join(room, `${sourceType}_${digest}`);
    const targetUnzipPath = isShared ? hdFolder(lecturePath, id) : own;
    const [targetPath, fileName] = [join(zipPath, `${sourceType}`), `${digest}.zip`];
    const sourceRootPath = isSplit ? folderPath(room) : targetUnzipPath;
    const places = { targetPath, fileName, fullPath: join(targetPath, fileName), targetUnzipPath, sourceRootPath };
    const receipt = (isSplit || isShared) && { receiptPath: join(room, 'receipts', `${sourceType}_${name}`) };
    return { ...facts, ...places, ...receipt };
  });
}

/** Returns the size of all packages in kilobytes. A package without a size counts as 0. */
export const sizeOf = (...items: readonly ZipItem[]): number =>
  items.reduce((sum, { resourceSize }) => sum + (Number(resourceSize) || 0), 0);

/** Returns each zip only once. */
export const withoutRepeats = (items: readonly ZipItem[]): ZipItem[] => uniqBy(items, 'fullPath');
