/*
 * Flattens the client's nested lesson record and derives the settings that depend on it.
 * `getExtInfo` runs the steps in a fixed order: the record yields the course-ware's configuration,
 * this yields the teaching type, and both decide the ratio. Missing or damaged configuration is
 * logged or replaced by empty values instead of stopping the page.
 */
import { CoursewareRatio, TeacherType } from '@kit/classroom/enums';
import { taggedLog } from '@kit/classroom/log';
import { withNumbers } from '@/enum/answers';
import { InteractConfKey, SwitchStatus } from '@/enum/commonData/studentTplConf';
import { type Fields, fieldsOf } from '../utils';
import { defaultLessonRecord, type LessonRecord } from './defaults';

const log = taggedLog('[FormatterExtInfo]');

/** Reads the record that the client has stored with a downloaded lesson. Missing fields get defaults. */
export class FormatterExtInfo {
  constructor(private readonly stored: unknown) {}

  getExtInfo() {
    const record = this.getMixRoomPlayBackData();
    const { interactConfAll, styleConf } = this.getMixRoomLiveConfig(record);
    const teachType = this.getTeachingType(interactConfAll);
    const roomRatioValue = this.getRoomRatioValue(interactConfAll, teachType);
    return { ...record, interactConfAll, styleConf, teachType, roomRatioValue };
  }

  getMixRoomPlayBackData(): LessonRecord {
    if (!this.stored) {
      log.info('ZI2Dodeve.extInfo is null');
      // This is the shared default object itself and not a copy, so callers must not change it.
      return defaultLessonRecord;
    }
    // The default for the player flag applies only to undefined; a stored null stays null.
    const {
      id,
      realPath,
      WinStuKrtc2NewPlayer = false,
      path,
      playProgress,
      playPosition,
      extInfo,
    } = fieldsOf(this.stored);
    const { mixRoomPlayBackData, uiConfig, themeConfig, uid, lessonId, courseId, liveRoomId, lessonName } =
      fieldsOf(extInfo);
    if (!mixRoomPlayBackData) {
      log.info('ZI2Dodeve.extInfo.mixRoomPlayBackData is null');
      // The whole default record is used here, so `id`, the paths and the progress that were read
      // above are dropped with the rest.
      return defaultLessonRecord;
    }
    const files = { realPath, WinStuKrtc2NewPlayer, path, uiConfig, themeConfig };
    const lesson = { uid, lessonId, courseId, liveRoomId, lessonName, playProgress, playPosition };
    // Later parts win. The play-back data may replace `id`, but `files` and `lesson` override
    // fields of the same name in it, even where their own value is undefined.
    return { id, ...fieldsOf(mixRoomPlayBackData), ...files, ...lesson } as LessonRecord;
  }

  getMixRoomLiveConfig({ courseware }: LessonRecord): { interactConfAll: Fields; styleConf: Fields } {
    const fallback = { interactConfAll: {}, styleConf: defaultLessonRecord.styleConf };
    if (!courseware) {
      log.info('courseware is null');
      return fallback;
    }
    try {
      // A missing text is read as an empty object. Both texts share one `try`, so if either is
      // damaged, both results come from the fallback.
      const [interactConfAll, styleConf] = [courseware.interactConf, courseware.styleConf].map((text = '{}') =>
        fieldsOf(JSON.parse(text)),
      );
      return { interactConfAll, styleConf };
    } catch (error) {
      log.error('getMixRoomLiveConfig has error', error);
      return fallback;
    }
  }

  getInteractConf(all: Fields, key: string): { name: unknown; valid: unknown; value: Fields } {
    // The empty object is not JSON text: `JSON.parse` turns it into `[object Object]` and throws,
    // so a missing key ends in the `catch` below with an empty value.
    const missing = { name: `字段不存在-${key}`, valid: SwitchStatus.HIDE, value: {} };
    const { name, valid, value } = fieldsOf(all[key] ?? missing);
    log.info('getInteractConf 互动-指定互动-配置信息 name valid value', name, valid, value);
    try {
      return { name, valid, value: fieldsOf(withNumbers(JSON.parse(value as string))) };
    } catch {
      // A damaged value loses only its content; the name and the `valid` switch are still
      // returned.
      return { name, valid, value: {} };
    }
  }

  getTeachingType(all: Fields): unknown {
    // Undefined if the key is missing or its value is damaged. `getRoomRatioValue` then sets both
    // flags to false.
    const { teachType } = this.getInteractConf(all, InteractConfKey.teachType).value;
    log.info('授课类型', teachType);
    return teachType;
  }

  /** The course-ware has its own ratio only in rooms where the teacher sits beside it. */
  getRoomRatioValue(all: Fields, teachType: unknown): { isSitRoom169: boolean; isSitRoom43: boolean } {
    // The comparisons below are strict, so a ratio that is missing or of another type matches
    // neither flag.
    const { cwRatio } = this.getInteractConf(all, InteractConfKey.coursewareRatio).value;
    const sits = teachType === TeacherType.SIT;
    const ratio = {
      isSitRoom169: sits && cwRatio === CoursewareRatio['16:9'],
      isSitRoom43: sits && cwRatio === CoursewareRatio['4:3'],
    };
    log.info('getRoomRatioValue 课件比例', ratio);
    return ratio;
  }
}
