// Colours and pictures of the room in which the lesson was recorded. Without them the page keeps its own look.
import { getByPath } from '@kit/classroom/getByPath';
import { executeHostMethod } from '@kit/classroom/kcef';
import { pageLog as log } from '@kit/classroom/log';
import { ResourceType } from '@kit/overlays/names';
import { isObject, once } from 'lodash-es';
import { OfflineHostMethod } from '../hostMethods';
import { fieldsOf } from '../utils';
import { CommonData } from './CommonData';
import type { SkinKey } from './skinKeys';

const { skinInClass, skinDownload } = ResourceType;

const loaded = new Map<number, object>();

export const getThemePath = (): string => CommonData.getThemeConfig()?.path ?? '';

export async function getSkinConfig(type: number = skinInClass): Promise<object | false> {
  const known = loaded.get(type);
  if (known) {
    log.info('[skin] 缓存读取 config');
    return known;
  }
  const path = getThemePath();
  log.info('[skin] getThemeConfig path', path);
  if (!path) return false;
  const config = await executeHostMethod(OfflineHostMethod.getOfflineThemeFile, { fileName: 'config', path }).catch(
    (error: unknown) => log.error('[skin] getSkinConfig has error ', error),
  );
  if (!isObject(config)) {
    log.info('[skin] 没有 config.json 或 json 多一个逗号', config);
    return false;
  }
  log.info('[skin] 没缓存实时读 config');
  loaded.set(type, config);
  return config;
}

/** Returns an empty text without a skin, and null if the skin does not have the key. */
export function getSkinColor(key: SkinKey, type: number = skinInClass): unknown {
  const config = loaded.get(type);
  if (!config) {
    log.info('[skin]: cache 没数据', [...loaded.keys()]);
    return '';
  }
  log.info('[skin]: getSkinColor v2', key);
  return getByPath(config, key);
}

/** Returns a style. It is empty if the skin has no such colour, so that the page's own colour stays. */
export function skinBackground(key: SkinKey): { backgroundColor?: string } {
  const colour = getSkinColor(key);
  return colour && typeof colour === 'string' ? { backgroundColor: colour } : {};
}

/** Returns the picture's path, or false if the skin has no such picture. */
export function getSkinImage(key: SkinKey, type?: number): string | false {
  const name = getSkinColor(key, type);
  if (!name || typeof name !== 'string') return false;
  log.info('[skin] sourceName', name);
  return `${getThemePath()}/${name}.png`;
}

export const getDialogSkin = once(() => ({
  positiveBtnColor: '',
  positiveBtnPressedColor: '',
  positiveBtnTextColor: '',
  nativeBtnTextColor: '',
  hasProblemBgColor: '',
  ...fieldsOf(getSkinColor('dialog', skinDownload)),
}));
