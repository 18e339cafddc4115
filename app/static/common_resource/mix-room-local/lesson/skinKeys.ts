// What a skin may hold, by group. An empty list stands for a group that is read as a whole. This page needs only a few
// of the values.

/** The skin of the class. */
export const skinKeys = {
  loadingView: ['loadingViewRefreshBtnBgColor'],
  groupAudio: ['myFontColor', 'talkNormalImg', 'talkHeightImg', 'talkEnableImg', 'pcVoiceBarrageBase64'],
  hotWord: [
    'hotWordSuperBgColor',
    'hotWordInputBgColor',
    'hotWordButtonBgColor',
    'hotWordButtonTextColor',
    'hotWordBgColor',
    'hotWordClickImg',
    'hotWordNoClickImg',
  ],
  focusLearnToastView: [
    'focusLearnToastViewTeacherTextColor',
    'focusLearnToastViewBgColor',
    'focusLearnToastViewTeacherImg',
  ],
  yesNoCard: [],
  fillBlank: [],
  selectCard: [],
  voteResult: [],
  audioLinkMic: [],
  myView: ['avatarImg', 'bgImg'],
  courseWareLoadState: ['failImg', 'finishImg', 'loadingImg', 'pauseImg', 'waitingImg'],
  introduce: ['introduceLot'],
  linkMic: ['linkLot', 'randomLinkLot', 'linkSucLot'],
  resultView: [],
  redPacket: ['redLot'],
  common: ['globalBgColor', 'headerBgColor'],
  middleExercise: ['leftBottomEnterViewBgColor'],
} as const;

/** The skin of what comes before the class. */
export const downloadSkinKeys = {
  signInCharacter: [
    'bgImg',
    'titleBgImg',
    'signBtnBgColor',
    'signBtnPressedBgColor',
    'characterNameBgColor',
    'signInCharacterBtnTitleColor',
    'signInPhotoImg',
    'characterBgImg',
    'pcSignOperatorBtnBase64',
  ],
  signInPhoto: [
    'bgImg',
    'takePhotoBtnBgColor',
    'takePhotoBtnPressedBgColor',
    'titleBgImg',
    'signInCharacterImg',
    'photoBgImg',
    'hasPhotoBgImg',
  ],
  calenderSignView: [
    'bgImg',
    'titleBgImg',
    'enterClassBgColor',
    'enterClassPressedBgColor',
    'enterTextColor',
    'calenderBgImg',
    'coverImg',
    'signViewImg',
  ],
  groupDivideView: [
    'bgImg',
    'titleLot',
    'enterClassBgColor',
    'enterClassPressedBgColor',
    'enterTextColor',
    'groupBgImg',
  ],
  downloadPage: ['failImg', 'loadingLot', 'downloadPageBgImg', 'progressBarBgColor'],
  speakingView: ['speakingLot'],
  dialog: [],
  common: ['globalBgColor', 'headerBgColor'],
} as const;

type PathIn<Groups extends Record<string, readonly string[]>> = {
  [Group in keyof Groups & string]: Groups[Group] extends readonly [] ? Group : `${Group}.${Groups[Group][number]}`;
}[keyof Groups & string];

/** The path to a value in a skin's configuration. */
export type SkinKey = PathIn<typeof skinKeys> | PathIn<typeof downloadSkinKeys>;
