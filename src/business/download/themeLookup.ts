import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { omit } from 'lodash-es';
import { sourceNameNoMap } from '@/config/sourceType';
import { localData } from '@/data/localData';
import { LocalDataKey } from '@/enum/storeKeys';
import { ThemeDownloadLog } from '@/logger';
import { isInside } from '@/shell/system/isInside';
import { isObject } from '@/utils/kinds';
import type { RoomId, ZipDoneRecord } from './source-manager';

/** The unpacked folders of skins, by source type. */
export type Skins = Record<number, string>;

const skinTypes = [sourceNameNoMap.THEME_ROOM, sourceNameNoMap.THEME_BEFORE];

function skinRecord(): Record<string, unknown> {
  const record = localData.get(LocalDataKey.THEME_CONFIG);
  return isObject(record) ? record : {};
}

export function skinsOf(id: RoomId): Skins {
  const skins = skinRecord()[id];
  return isObject(skins) ? (skins as Skins) : {};
}

export const foldersOf = (records: readonly ZipDoneRecord[]): Skins =>
  Object.fromEntries(records.map(({ sourceType, unzipPath }) => [sourceType, unzipPath]));

export const skinsAmong = (records: readonly ZipDoneRecord[]): Skins =>
  foldersOf(records.filter(({ sourceType }) => skinTypes.includes(sourceType)));

/** Replaces the recorded skins of these ids. */
export function recordSkins(skinsById: Record<string, Skins>): void {
  localData.set(LocalDataKey.THEME_CONFIG, { ...skinRecord(), ...skinsById });
}

export function forgetSkins(id: string): void {
  const record = skinRecord();
  if (Object.hasOwn(record, id)) localData.set(LocalDataKey.THEME_CONFIG, omit(record, id));
}

/** Returns the unpacked folder of a skin: an empty text if the id has no skins, nothing if it has none of this type. */
export function getThemePath(sourceType: number, id: string | number): string | undefined {
  const skins = localData.get(LocalDataKey.THEME_CONFIG);
  if (!isObject(skins)) {
    ThemeDownloadLog.error('皮肤下载getThemePath');
    return '';
  }
  const skin = skins[id];
  // Only this room's skins: after some years the record has hundreds.
  ThemeDownloadLog.info('皮肤获取 v1', skin, sourceType, id);
  return isObject(skin) ? (skin[sourceType] as string | undefined) : '';
}

/**
 * Finds a file of a skin by its name without extension. Returns the content of a JSON file, or the path of any other.
 */
export async function getThemeFileById(fileName: string, sourceType: number, id: string | number): Promise<unknown> {
  return readByBaseName(getThemePath(sourceType, id), fileName, '皮肤读取');
}

/** Like `getThemeFileById`, but for the skin of a lesson that is kept for offline use. */
export const getOfflineThemeFile = (fileName: string, folder: string): Promise<unknown> =>
  readByBaseName(folder, fileName, '离线课程皮肤');

async function readByBaseName(folder: string | undefined, fileName: string, logText: string): Promise<unknown> {
  const file = folder && (await findByBaseName(folder, fileName));
  if (!file) return undefined;
  if (path.extname(file).toLowerCase() !== '.json') return file;
  try {
    return await withPictures(JSON.parse(await readFile(file, 'utf8')), file, folder);
  } catch (error) {
    ThemeDownloadLog.error(logText, error instanceof Error ? error.message : error);
    return undefined;
  }
}

/** A picture of an animation: the file `p` in the folder `u`, or with `e` the picture itself. */
interface Picture {
  u?: string;
  p: string;
  e?: number;
}

const isApart = (asset: unknown): asset is Picture => isObject(asset) && typeof asset.p === 'string' && !asset.e;

/**
 * Puts the pictures that lie beside an animation into its data: a page does not know where the skin is. What cannot be
 * read stays as it is. The page notices that, and shows its own animation.
 */
async function withPictures(data: unknown, file: string, folder: string): Promise<unknown> {
  if (!isObject(data) || !Array.isArray(data.assets) || !data.assets.some(isApart)) return data;
  const { typeOf } = await import('@/common/localLoadManager/mediaType');
  const embed = async (asset: unknown): Promise<unknown> => {
    if (!isApart(asset)) return asset;
    const picture = path.join(path.dirname(file), asset.u ?? '', asset.p);
    const content = isInside(folder, picture) && (await readFile(picture, 'base64').catch(() => false));
    return content ? { ...asset, u: '', p: `data:${typeOf(picture)};base64,${content}`, e: 1 } : asset;
  };
  return { ...data, assets: await Promise.all(data.assets.map(embed)) };
}

/** Returns the first entry below the folder that has this name and any extension. */
async function findByBaseName(folder: string, name: string): Promise<string | undefined> {
  const entries = await readdir(folder, { recursive: true }).catch(() => []);
  const found = entries.find((entry) => {
    const base = path.basename(entry);
    return base.lastIndexOf('.') >= 0 && base.slice(0, base.lastIndexOf('.')) === name;
  });
  return found && path.join(folder, found);
}
