/*
 * Gives the page one place to read the lesson from. `createCommonData` formats the stored record
 * once, and the getters read from that result. The shared `CommonData` is built from
 * `pageApi.extInfo` when this module is first loaded, so that value has to be there by then.
 */
import { pageLog as log } from '@kit/classroom/log';
import { pageApi } from '../page';
import { type Fields, fieldsOf } from '../utils';
import type { UiConfig } from './defaults';
import { FormatterExtInfo } from './FormatterExtInfo';
import { completeTree } from './viewTree';

/** The lesson as the rest of the page reads it. Nothing is written back. */
export function createCommonData(stored: unknown) {
  const record = new FormatterExtInfo(stored).getExtInfo();
  log.info('[CommonData] extInfo', record);
  return {
    WinStuKrtc2NewPlayer: record.WinStuKrtc2NewPlayer,
    getId: () => record.id,
    getUid: () => record.uid,
    getLessonId: () => record.lessonId,
    getCourseId: () => record.courseId,
    // An undefined id becomes NaN here, not undefined.
    getLiveRoomId: () => Number(record.liveRoomId),
    getPlayProgress: () => record.playProgress,
    getPlayPosition: () => record.playPosition,
    getLessonName: () => record.lessonName ?? '',
    getVideoUrl: () => record.realPath,
    getPath: () => record.path,
    getAppId: () => record.appId,
    getThemeConfig: () => record.themeConfig,
    isSitRoom43: () => record.roomRatioValue.isSitRoom43,
    isSitRoom169: () => record.roomRatioValue.isSitRoom169,

    // The tree is completed again on each call, also when the lesson has no `uiConfig`.
    getUiConfig: (): UiConfig => ({ room: completeTree(record.uiConfig?.room) }),

    /** Returns undefined if the text is damaged. */
    getScissorInfo(): Fields | undefined {
      const { scissorInfo } = record;
      try {
        // Only a text that is not empty is parsed. An object is used as it is.
        return fieldsOf(scissorInfo && typeof scissorInfo === 'string' ? JSON.parse(scissorInfo) : scissorInfo);
      } catch (error) {
        log.error('[CommonData] getScissorInfo', error);
        return undefined;
      }
    },

    getStyleConfValue(key: string): Fields {
      log.info('[CommonDta] 端-指定信息-所有配置信息', record.styleConf);
      return fieldsOf(record.styleConf[key]);
    },
  };
}

export const CommonData = createCommonData(pageApi.extInfo);
