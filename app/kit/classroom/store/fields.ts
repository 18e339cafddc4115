// What the stores of a live class and of the offline room have in common.
import { field } from './builder';

/**
 * Values are `unknown`, so whoever reads a key has to check its type first.
 */
export type Open = Record<string, unknown>;

/** A value that equals no other, so that each commit counts as a change. */
export const marker = (): symbol => Symbol();

/**
 * Each call makes new default objects, lists and markers, so two stores do not start out sharing
 * one. The second argument is the name to dispatch, spelling included: `microLevel` is set with
 * 'setMciroLevel', and dispatching its mutation's name, 'setMicroLevel', is rejected.
 */
export const rootFields = () => ({
  linkMeetStuUid: field(0, 'setLinkMeetStuUid'),
  scoreStatus: field(1, 'setScoreStatus'),
  credit: field<unknown>(0, 'setCredit'),
  teacherFullscreen: field(false, 'setTeacherFullscreen'),
  rtt: field(0, 'setRtt'),
  showErrorHandle: field(false, 'setShowErrorHandle'),
  showClassTestBtn: field(false, 'setClassTestButton'),
  classTestData: field<Open>({}, 'setClassTestData'),
  isPlayLinkSuccess: field(false, 'setPlayLinkSuccess'),
  isShowVideoMeetSuccessLottie: field(false, 'setShowVideoMeetSuccessLottie'),
  isInVideoMeet: field(false, 'setInVideoMeet'),
  isShowNewSpeakAll: field(false, 'setIsShowNewSpeakAll'),
  hasSubmitSpeakAll: field(false, 'setSubmitSpeakAll'),
  isGroupReady: field(false, 'setGroupReady'),
  isShowGuide: field(false, 'setShowGuide'),
  showRecommendBtn: field(false, 'setRecommendBtn'),
  isOpenMyCamera: field(false, 'setOpenMyCamera'),
  isShowOverShade: field(false, 'setShowOverShade'),
  myCamera: field(1, 'setMyCamera'),
  showRightEnergyPk: field(false, 'setShowRightEnergyPk'),
  showTopEnergyPk: field(false, 'setShowTopEnergyPk'),
  microLevel: field(0, 'setMciroLevel', { mutation: 'setMicroLevel', stores: Number }),
  currentStageData: field<Open>({ changed: marker() }, 'updateStageData', {
    // The marker has to come after the spread. A payload taken from the state already carries
    // `changed`, and the old symbol would win if it were spread last.
    stores: (stage: Open) => ({ ...stage, changed: marker() }),
  }),
  microphoneAndAudioStreamState: field({ microphone: false, audioStream: false }, 'setMicroAndStreamState', {
    // One boolean sets both flags: true gives { microphone: true, audioStream: true }. This action
    // cannot set them apart.
    stores: (isOn: boolean) => ({ microphone: isOn, audioStream: isOn }),
  }),
  mircoListenData: field({ activeId: 0, trigger: false }, 'setMicroListenData', {
    // The time serves as the id, so two calls within one millisecond get the same `activeId`,
    // though each makes a new object.
    stores: (trigger: boolean) => ({ trigger, activeId: Date.now() }),
  }),
  addScoreInfo: field({ trigger: marker(), list: [] as unknown[] }, 'showAddScoreAnim', {
    // The list is stored as given. Only `trigger` tells two showings of the same list apart.
    stores: (list: unknown[]) => ({ trigger: marker(), list }),
  }),
  userList: field<Open[]>([], undefined, { hasGetter: false }),
  showScreenShotAnimation: field(false, 'setScreenShotAnimation'),
  screenShotData: field('', 'setScreenShotData'),
  screenShotPath: field('', 'setScreenShotPath'),
  isGroupReadyExit: field(true, 'setGroupReadyExit'),
  pkPowerStatus: field(2, 'setPkPowerStatus'),
  openAudio: field(false, 'setOpenAudio'),
  isShowTreasureBox: field(false, 'setIsShowTreasureBox'),
  showName: field('Tippa', 'setShowName'),
  globalPlayerLiveInitStatus: field(false, 'setGlobalPlayerLiveInitStatus'),
  lectureStatus: field(false, 'setLectureStatus'),
});

/**
 * The actions are dispatched with the module's prefix, as in 'hotChat/SET_DISPLAY_CHAT_TIME'. That
 * one takes seconds while the state holds milliseconds: 3 is stored as 3000, and passing 3000
 * would store 3000000.
 */
export const hotChatFields = () => ({
  IS_SELF_HOT_CHAT_ON: field(true, 'SET_IS_HOT_CHAT_ON'),
  HOT_WORD_LIST: field<unknown[]>([], 'SET_HOT_WORD_LIST'),
  IS_FORBIDDEN_SINGLE: field(false, 'SET_IS_FORBIDDEN_SINGLE'),
  IS_FORBIDDEN_PART: field(false, 'SET_IS_FORBIDDEN_PART'),
  IS_FORBIDDEN_WHOLE: field(false, 'SET_IS_FORBIDDEN_WHOLE'),
  STU_EXT_DATA: field('', 'SET_STU_EXT_DATA'),
  DISPLAY_CHAT_TIME: field(5000, 'SET_DISPLAY_CHAT_TIME', { commits: (seconds: number) => seconds * 1000 }),
  CHAT_WORD_COUNT: field(30, 'SET_CHAT_WORD_COUNT'),
  CHAT_INTERVAL: field(5, 'SET_CHAT_INTERVAL'),
});

/**
 * A function for the same reason as `rootFields`: each store gets its own field.
 */
export const uiFields = () => ({ IS_FULL_SCREEN: field(false, 'SET_IS_FULL_SCREEN') });
