import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { localData } from '@/data/localData';
import { LocalDataKey } from '@/enum/storeKeys';
import { ThemeDownloadLog } from '@/logger';
import { isObject } from '@/utils';

/** The unpacked folder of a skin; an empty text when the skin is not there, nothing when it lacks the type. */
export function getThemePath(sourceType: number, id: string | number): string | undefined {
  const skins = localData.get(LocalDataKey.THEME_CONFIG);
  ThemeDownloadLog.info('皮肤获取 v1', skins, sourceType, id);
  if (!isObject(skins)) {
    ThemeDownloadLog.error('皮肤下载getThemePath');
    return '';
  }
  const skin = skins[id];
  return isObject(skin) ? (skin[sourceType] as string | undefined) : '';
}

/** A skin's file by its name without extension: the content of a JSON file, the path of any other. */
export async function getThemeFileById(fileName: string, sourceType: number, id: string | number): Promise<unknown> {
  const folder = getThemePath(sourceType, id);
  const file = folder && (await findByBaseName(folder, fileName));
  if (!file) return undefined;
  if (path.extname(file).toLowerCase() !== '.json') return file;
  try {
    return JSON.parse(await readFile(file, 'utf8')) as unknown;
  } catch (error) {
    ThemeDownloadLog.error('皮肤读取', error instanceof Error ? error.message : error);
    return undefined;
  }
}

/** The first entry below the folder that has the name and an extension. */
async function findByBaseName(folder: string, name: string): Promise<string | undefined> {
  const entries = await readdir(folder, { recursive: true }).catch(() => []);
  const found = entries.find((entry) => {
    const base = path.basename(entry);
    return base.lastIndexOf('.') >= 0 && base.slice(0, base.lastIndexOf('.')) === name;
  });
  return found && path.join(folder, found);
}
