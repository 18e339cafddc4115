// The colours and pictures that the school has chosen for its overlays. A page works out each skin once.
import { once } from 'lodash-es';
import { CommonData } from '../classroom/commonData';
import { getByPath } from '../classroom/getByPath';
import { pageLog } from '../classroom/log';
import { ResourceType } from './names';

export type Skin = Record<string, string>;

const { skinDownload, skinInClass } = ResourceType;

/** A class page that has a skin's configuration puts it under "config" of its type. */
export const skinStore: Record<number, { config?: object }> = { [skinDownload]: {}, [skinInClass]: {} };

export function getSkinConfigValue(key: string, type: ResourceType = skinInClass): unknown {
  const config = getByPath(skinStore, `${type}.config`);
  pageLog.info('[skin]: getSkinConfigValue', type, skinStore, config);
  if (!config) {
    pageLog.debug('[skin]: 正常日志 cache 没数据，将走本地默认换肤配置', skinStore);
    return '';
  }
  pageLog.debug('[skin]: getSkinColor v2', config, key);
  return getByPath(config, key);
}

export const useRemoteSkin = once((): boolean => {
  const isUsed = getByPath(CommonData.getPreloadingData(), 'skinsDownloadType') === 1;
  pageLog.info('[skin] 是否使用远程配置皮肤', isUsed);
  return isUsed;
});

export const getSkinKey = once((): string => {
  const key = String(CommonData.getLiveRoomId());
  pageLog.info('[skin] PRIMARY_KEY_FILE', key);
  return key;
});

let themePath = '';

/** Returns the skin's folder. The first one that is found is used for every type. */
export function getThemePath(type: ResourceType = skinInClass): string {
  if (themePath || !useRemoteSkin()) return themePath;
  try {
    themePath = CommonData.getThemePathById?.(getSkinKey(), type) || '';
    pageLog.info('[skin]: getThemePath:', themePath);
  } catch (error) {
    pageLog.error('[skin]: getThemePath error', error);
  }
  return themePath;
}

export const getDialogSkin = once(
  (): Skin =>
    (getSkinConfigValue('dialog', skinDownload) as Skin) || {
      positiveBtnColor: '#ffe052',
      positiveBtnPressedColor: '#FFC35A',
      positiveBtnTextColor: '#593929',
      nativeBtnTextColor: '#593929',
      hasProblemBgColor: '',
    },
);

const classSkin = (key: string, fields: string[]): Skin =>
  (useRemoteSkin() && (getSkinConfigValue(key) as Skin)) || Object.fromEntries(fields.map((name) => [name, '']));

/** Its picture is a "file:" address: a page loads it through `localAddress`. */
export const getCameraSkin = once((): Skin => {
  const colours = ['retry', 'submit'].flatMap((button) =>
    ['Bg', 'Shadow', 'Text'].map((part) => `${button}Btn${part}Color`),
  );
  const skin = classSkin('basePhoto', ['cameraImage', ...colours]);
  return skin.cameraImage ? { ...skin, cameraImage: `file://${getThemePath()}/${skin.cameraImage}.png` } : skin;
});

export const getResultSkin = once((): Skin =>
  classSkin(
    'resultView',
    ['right', 'wrong', 'noJoin', 'active'].flatMap((result) => [`${result}Lot`, `${result}BackLot`]),
  ),
);
