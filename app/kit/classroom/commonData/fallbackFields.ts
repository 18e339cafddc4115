/*
 * Describes as a table which fields the fallback holds, what they start with and which plain
 * getters and setters they get. createFallback clones the initial values into a record, and
 * plainMethods turns the get and set names into methods on it. The key of an entry is the field's
 * name in that record, and the handwritten methods of the fallback use the same keys, so renaming
 * one means changing it in both places. Fields with derived or checked values leave out the
 * accessors that are written by hand there.
 */
import { LCS_WEBSOCKET } from '@/enum/commonData/defaultData';
import { MIX_ROOM_STEP_TYPE } from '@/enum/roomType';
import { MixRoomType, TeacherType } from '../enums';
import { defaultStudentTplConf, defaultStyleConf, defaultUiConfig } from './defaults';

/**
 * Method names need not follow the key. The field initRoomData is read by getInitData, while the
 * field initData is read by getInit, so look up the entry before relying on a name.
 */
export interface FallbackField {
  /**
   * The value is copied with structuredClone, which throws on functions, so it has to be plain
   * data. Without it the field starts as undefined but still has its place in the record.
   */
  initial?: unknown;
  /** Names of the methods that only read or write the field. */
  get?: string;
  /**
   * Without a setter here, a field changes through other methods, as teachingType does when a
   * template is set. An entry with neither name, such as isnm, is reached through getGeneralData
   * and setGeneralData.
   */
  set?: string;
  /** What the setter logs before the value, if it is not the usual text. With false the setter logs nothing. */
  says?: string | false;
}

/**
 * plainMethods calls this with the field's key when an entry has no text of its own, so courseId
 * is logged under that key. Entries pass it themselves where the log shows another name, as
 * traceID does with TraceID.
 */
export const setText = (name: string): string => `[CommonData]: base数据${name}被设置为`;

/** A field whose methods are "get" and "set" in front of this name. */
const pair = (name: string, initial?: unknown, says?: string | false): FallbackField => ({
  get: `get${name}`,
  set: `set${name}`,
  initial,
  says,
});

/**
 * Shared as a constant, but the page works on a clone, so progress written into the field's object
 * does not come back here.
 */
const videoInfo = {
  videoAddress: '',
  transparentJson: '',
  currentVideoProgress: 0,
  maxVideoProgress: 0,
  isFinishLesson: 0,
  isFinishBox: 0,
  banxueCountDown: 0,
  definition: '',
};

/** The lesson's data in a page that does not get the client's. */
export const fallbackFields: Record<string, FallbackField> = {
  courseId: pair('CourseId', 0),
  lessonId: pair('LessonId', 0),
  liveRoomId: pair('LiveRoomId', 0),
  uid: pair('Uid', 0),
  traceID: pair('TraceID', '', setText('TraceID')),
  policy: pair('Policy', ''),
  pathInfo: pair('PathInfo', ''),
  pathMode: pair('PathMode', ''),
  liveStage: pair('LiveStage', ''),
  versionName: pair('VersionName', ''),
  lessonName: pair('LessonName', ''),
  appId: pair('AppId', ''),
  token: pair('Token', '', false),
  streamRoomId: pair('StreamRoomId', ''),
  mixRoomType: pair('MixRoomType', MixRoomType.LIVE),
  teachingType: { get: 'getTeachingType', initial: TeacherType.SIT },
  canKickOut: pair('KickOut', true, '[CommonData]: 设置被踢状态变化'),
  scsData: { get: 'getScSData', initial: { ...LCS_WEBSOCKET, protoVersion: 2 } },
  ROOMINFO_DATA: pair('RoomInfoData', [], setText('roomInfo')),
  CURRENT_ROOM: pair('CurrentRoom'),
  groupId: pair('GroupId', 0),
  classId: pair('ClassId', 0),
  userList: { get: 'getUserList', set: 'setUserlist', initial: [], says: setText('userlist') },
  versionCode: pair('VersionCode', 0),
  initRoomData: pair('InitData', undefined, setText('initdata')),
  initData: pair('Init', undefined, setText('init')),
  switchConfig: { set: 'setSwitchConfig', initial: [] },
  canFullscreen: pair('CanFullscreen', true, false),
  isLowDevice: pair('LowDevice', 0, false),
  mixRoomVideoInfo: pair('MixRoomVideoInfo', videoInfo, '[CommonData]: mixRoomVideoInfo'),
  mixRoomStepType: { set: 'setMixRoomStepType', initial: MIX_ROOM_STEP_TYPE.DIRECT },
  uiConfig: pair('UiConfig', defaultUiConfig()),
  uiConfigPath: pair('UiConfigPath'),
  CocosCoursePath: pair('CocosCoursePath'),
  videoUrl: pair('VideoUrl', undefined, '[CommonData]: videoUrl的数据设置为'),
  lbpSignalPath: { set: 'setLbpSignalPath', says: '[CommonData]: 录播课地址被设置为' },
  scissorInfo: {},
  credit: pair('Credit'),
  signalrestore: pair('Signalrestore', undefined, setText('SignalRestore')),
  qualityCheck: pair('QualityCheck'),
  baseData: pair('BaseData'),
  stuExtData: pair('StuExtData'),
  coursewareDisasterFlag: pair('CoursewareDisasterFlag'),
  interactAnswerStatus: pair('InteractAnswerStatus'),
  studentTplConf: { get: 'getStudentTplConfAll', set: 'setStudentTplConf', initial: defaultStudentTplConf },
  interactConfAll: { get: 'getInteractConfAll', initial: {} },
  styleConf: { get: 'getStyleConfAll', initial: defaultStyleConf },
  streamConf: { get: 'getStreamConf', initial: { appId: '', token: '', streamType: 1, streamId: 1, streamRoomId: '' } },
  roomRatioValue: pair(
    'RoomRatioValue',
    { isSitRoom43: true, isSitRoom169: false },
    '[CommonData]:base数据setRoomRatioValue被设置为',
  ),
  classCommonData: pair('ClassCommonData', undefined, '[CommonData]:base数据 setClassCommonData 被设置为'),
  isPlayerLiveInit: pair('PlayerLiveInit', undefined, false),
  liveRoomExtraInfo: pair('LiveRoomExtraInfo', undefined, false),
  isnm: { initial: false },
};
