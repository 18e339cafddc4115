import { print } from '@/utils/print';
import { formatterStringifyData } from './commonStore';
import type {
  CurrentRoom,
  Id,
  InitRoomData,
  InteractAnswerStatus,
  ScsData,
  StreamConf,
  SwitchEntry,
  UserEntry,
} from './types';

/** One property of the lesson's data. Its methods are made from the names given here. */
export interface CommonDataRow {
  /** Name in the store, if it differs from the property's name. */
  name?: string;
  get?: string;
  set?: string;
  /** Turns the stored value into the one that readers get. */
  read?: (stored: unknown) => unknown;
  /** Writes are logged. */
  logged?: true;
  /** An empty value leaves the stored one as it is. */
  keepsWhenEmpty?: true;
}

/** Only gives the value a type. Pages write these values, and nothing checks that they have this type. */
const as =
  <Kind>() =>
  (stored: unknown) =>
    stored as Kind | null | undefined;

const id = as<Id>();
const text = as<string>();

/** Returns NaN for lists and records. `Number` would turn an empty list into 0. */
const toNumber = (stored: unknown): number => (typeof stored === 'object' && stored !== null ? NaN : Number(stored));

function scissorInfo(stored: unknown): unknown {
  if (!stored) return {};
  if (typeof stored !== 'string') return stored;
  try {
    return JSON.parse(stored) as unknown;
  } catch (error) {
    print(error);
    return undefined;
  }
}

export const commonDataTable = {
  enterRoomPageConfig: { name: 'ENTER_ROOM_CONFIG', set: 'setEnterRoomPageConfig' },
  lowDevice: { get: 'getLowDevice', set: 'setLowDevice' },
  enterRoomFlowConfig: { name: 'ENTER_ROOM_PAGE_FLOW', set: 'setEnterRoomFlowConfig', read: as<string[]>() },
  courseId: { get: 'getCourseId', set: 'setCourseId', read: id, logged: true },
  isPowerMode: { get: 'getIsPowerMode', set: 'setIsPowerMode' },
  lessonId: { get: 'getLessonId', set: 'setLessonId', read: id, logged: true },
  lessonName: { get: 'getLessonName', set: 'setLessonName', read: text },
  liveRoomId: { get: 'getLiveRoomId', set: 'setLiveRoomId', read: toNumber, logged: true },
  uid: { get: 'getUid', set: 'setUid', read: id, logged: true },
  policy: { get: 'getPolicy', set: 'setPolicy' },
  pathInfo: { get: 'getPathInfo', set: 'setPathInfo', read: text },
  pathMode: { get: 'getPathMode', set: 'setPathMode' },
  baseData: { get: 'getBaseData', set: 'setBaseData' },
  signalrestore: { get: 'getSignalrestore', set: 'setSignalrestore' },
  stuExtData: { get: 'getStuExtData', set: 'setStuExtData', read: as<{ path?: string }>() },
  liveStage: { get: 'getLiveStage', set: 'setLiveStage' },
  roomType: { get: 'getRoomType', set: 'setRoomType', read: id },
  versionName: { get: 'getVersionName', set: 'setVersionName', read: text },
  streamRoomId: { get: 'getStreamRoomId', set: 'setStreamRoomId', read: id, logged: true },
  canKickOut: { get: 'getKickOut', set: 'setKickOut' },
  signData: { get: 'getSignData', set: 'setSignData' },
  appId: { get: 'getAppId', set: 'setAppId', logged: true },
  token: { get: 'getToken', set: 'setToken', read: text },
  scsData: { read: as<ScsData>() },
  ROOMINFO_DATA: { get: 'getRoomInfoData', set: 'setRoomInfoData' },
  CURRENT_ROOM: { get: 'getCurrentRoom', set: 'setCurrentRoom', read: as<CurrentRoom>() },
  groupId: { get: 'getGroupId', set: 'setGroupId', read: id },
  classId: { get: 'getClassId', set: 'setClassId', read: id },
  userList: { get: 'getUserList', set: 'setUserlist', read: as<UserEntry[]>() },
  recommendData: { get: 'getRecommendData', set: 'setRecommendData' },
  versionCode: { get: 'getVersionCode', set: 'setVersionCode' },
  courseWareData: { get: 'getCourseWareData', set: 'setCourseWareData' },
  initRoomData: { get: 'getInitData', set: 'setInitData', read: as<InitRoomData>() },
  initData: { get: 'getInit', set: 'setInit' },
  scissorInfo: { get: 'getScissorInfo', set: 'setScissorInfo', read: scissorInfo, keepsWhenEmpty: true },
  uiConfig: { get: 'getUiConfig', set: 'setUiConfig' },
  switchConfig: { get: 'getSwitchConfig', set: 'setSwitchConfig', read: as<SwitchEntry[]>() },
  cocosFeUrl: { read: text },
  cocosUrl: { set: 'setCocosUrl', read: text },
  playData: { get: 'getPlaybackData', set: 'setPlaybackData' },
  coursewareDisasterFlag: { get: 'getCoursewareDisasterFlag', set: 'setCoursewareDisasterFlag' },
  coursewareUrl: { get: 'getCoursewareUrl', set: 'setCoursewareUrl' },
  coursewareOnlineUrl: { get: 'getCoursewareOnlineUrl', set: 'setCoursewareOnlineUrl' },
  playbackCfgFile: { get: 'getPlaybackCfgFile', set: 'setPlaybackCfgFile' },
  coursewareDisasterUserSwitch: { get: 'getCoursewareDisasterUserSwitch', set: 'setCoursewareDisasterUserSwitch' },
  exerciseDone: { get: 'getExerciseDone', set: 'setExerciseDone' },
  lectureSwitch: { get: 'getLectureSwitch', set: 'setLectureSwitch' },
  RecommendButton: { get: 'getRecommendButton', set: 'setRecommendButton' },
  ClassTestButton: { get: 'getClassTestButton', set: 'setClassTestButton' },
  ClassTestData: { get: 'getClassTestData', set: 'setClassTestData' },
  AutoSelectGroup: { get: 'getAutoGroup', set: 'setAutoGroup' },
  showName: { get: 'getShowName', set: 'setShowName' },
  PlayBack_HALF_LIVE: { get: 'getPlayBack_HALF_LIVE', set: 'setPlayBack_HALF_LIVE' },
  canFullscreen: { get: 'getCanFullscreen', set: 'setCanFullscreen' },
  signInCalendarData: { get: 'getSignInCalendarData', set: 'setSignInCalendarData' },
  signInPhotoPid: { get: 'getSignInPhotoPid', set: 'setSignInPhotoPid' },
  traceID: { get: 'getTraceID', set: 'setTraceID' },
  currentPlaybackProgress: { get: 'getCurrentPlaybackProgress', set: 'setCurrentPlaybackProgress' },
  maxPlaybackProgress: { get: 'getMaxPlaybackProgress', set: 'setMaxPlaybackProgress' },
  CurCourseType: { get: 'getCurCourseType', set: 'setCurCourseType' },
  isFinishLesson: { get: 'getIsFinishLesson', set: 'setIsFinishLesson' },
  isFinishBox: { get: 'getIsFinishBox', set: 'setIsFinishBox' },
  interactAnswerStatus: {
    get: 'getInteractAnswerStatus',
    set: 'setInteractAnswerStatus',
    read: as<InteractAnswerStatus[]>(),
  },
  uiConfigPath: { get: 'getUiConfigPath', set: 'setUiConfigPath' },
  cocosSchultCoursePackagePath: { get: 'getCocosSchultCoursePackagePath', set: 'setCocosSchultCoursePackagePath' },
  cocosVelkCoursewareAppPath: { get: 'getCocosVelkCoursewareAppPath', set: 'setCocosVelkCoursewareAppPath' },
  cocosVelkCoursewareResourcePath: {
    get: 'getCocosVelkCoursewareResourcePath',
    set: 'setCocosVelkCoursewareResourcePath',
  },
  CocosCoursePath: { get: 'getCocosCoursePath', set: 'setCocosCoursePath' },
  cocosFrameCoursePackagePath: { get: 'getCocosFrameCoursePackagePath', set: 'setCocosFrameCoursePackagePath' },
  formatCourseWare: { get: 'getFormatCourseWare', set: 'setFormatCourseWare' },
  credit: { get: 'getCredit', set: 'setCredit' },
  videoUrl: { get: 'getVideoUrl', set: 'setVideoUrl' },
  qualityCheck: { get: 'getQualityCheck', set: 'setQualityCheck' },
  lbpSignalPath: { get: 'getLbpSignalPath', set: 'setLbpSignalPath', read: text },
  operatedSignIds: { name: 'operated_signIds' },
  dialogStatus: { get: 'getDialogStatus', set: 'setDialogStatus' },
  mixRoomType: { get: 'getMixRoomType', set: 'setMixRoomType', read: toNumber },
  teachingType: { get: 'getTeachingType' },
  studentTplConf: { get: 'getStudentTplConfAll', set: 'setStudentTplConf' },
  interactConfAll: { get: 'getInteractConfAll' },
  styleConf: { get: 'getStyleConfAll' },
  streamConf: { get: 'getStreamConf', set: 'setStreamConf', read: as<StreamConf>() },
  roomRatioValue: { get: 'getRoomRatioValue', set: 'setRoomRatioValue' },
  scoreStatus: { get: 'getScoreStatus', set: 'setScoreStatus' },
  classCommonData: { get: 'getClassCommonData', set: 'setClassCommonData', read: formatterStringifyData },
  isPlayerLiveInit: { get: 'getPlayerLiveInit', set: 'setPlayerLiveInit' },
  doubleCloudRules: { get: 'getDoubleCloudRules', set: 'setDoubleCloudRules' },
  preloadingData: { get: 'getPreloadingData', set: 'setPreloadingData' },
  isMixRoom: { get: 'getIsMixRoom', set: 'setIsMixRoom' },
  enterData: { get: 'getEnterData', set: 'setEnterData' },
  liveRoomExtraInfo: { get: 'getLiveRoomExtraInfo', set: 'setLiveRoomExtraInfo', read: formatterStringifyData },
  sanSDKInitData: { get: 'getSanSDKInitData', set: 'setSanSDKInitData' },
} as const satisfies Record<string, CommonDataRow>;
