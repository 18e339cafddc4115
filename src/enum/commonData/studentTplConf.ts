/** Entries of the course template. */
export const StudentTplConfKey = {
  selfDomain: 'selfDomain',
  memberDomain: 'memberDomain',
  funcDomainType: 'funcDomainType',
  interactConf: 'interactConf',
  styleConf: 'styleConf',
} as const;
export type StudentTplConfKey = (typeof StudentTplConfKey)[keyof typeof StudentTplConfKey];

/** `valid` of an entry of the interaction configuration. */
export const SwitchStatus = {
  HIDE: 0,
  SHOW: 1,
} as const;
export type SwitchStatus = (typeof SwitchStatus)[keyof typeof SwitchStatus];

export const WhetherPushStream = {
  UN_PUSH: 0,
  PUSH: 1,
} as const;
export type WhetherPushStream = (typeof WhetherPushStream)[keyof typeof WhetherPushStream];

export const InspireType = {
  SCORE: 1,
  ENERGY: 2,
  HEART: 3,
} as const;
export type InspireType = (typeof InspireType)[keyof typeof InspireType];

export const MemberShowType = {
  AVATAR: 1,
  VIDEO: 2,
} as const;
export type MemberShowType = (typeof MemberShowType)[keyof typeof MemberShowType];

export const FuncDomainType = {
  CHART: 1,
  HAND: 2,
  CAMERA: 3,
} as const;
export type FuncDomainType = (typeof FuncDomainType)[keyof typeof FuncDomainType];

/** Entries of the interaction configuration. */
export const InteractConfKey = {
  playbackRecordProduce: 'playback_record_produce',
  teachType: 'teach_type',
  coursewareRatio: 'courseware_ratio',
  interactYesnoCard: 'interact_yesno_card',
  interactOptionCard: 'interact_option_card',
  interactBlankCard: 'interact_blank_card',
  interactLabel: 'interact_label',
  interactRed: 'interact_red',
  interactVote: 'interact_vote',
  interactSpeech: 'interact_speech',
  interactVideomic: 'interact_videomic',
  interactEyeexercise: 'interact_eyeexercise',
  interactVoice: 'interact_voice',
  interactInclassexam: 'interact_inclassexam',
  livestationGroupStrategy: 'livestation_group_strategy',
  livestationPinxuan: 'livestation_pinxuan',
  livestationSiginin: 'livestation_siginin',
  interactDistance: 'interact_distance',
  interactConcentration: 'interact_concentration',
  interactFocus: 'interact_focus',
} as const;
export type InteractConfKey = (typeof InteractConfKey)[keyof typeof InteractConfKey];
