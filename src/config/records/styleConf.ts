// @offered: this file.

/** Entries of the style configuration. The tables below hold the values of their `type`. */
export const StyleConfKey = {
  teacherStreamconf: 'teacher_streamconf',
  fastmodeStudentStream: 'fastmode_student_stream',
  fastmodeOwnStream: 'fastmode_own_stream',
  hasLessonStatus: 'has_lesson_status',
  refreshBtnFuns: 'refresh_btn_funs',
  signoLocalSource: 'signo_local_source',
  signoLcsChannel: 'signo_lcs_channel',
  signoFilterBlacklist: 'signo_filter_blacklist',
  isliveConf: 'islive_conf',
  progressbarVisible: 'progressbar_visible',
  guideConfig: 'guide_config',
  netConfig: 'net_config',
  fastMode: 'fast_mode',
  helpCenter: 'help_center',
  speedSwitch: 'speed_switch',
  claritySwitch: 'clarity_switch',
  interactVoice: 'interact_voice',
  ipadAdapt: 'ipad_adapt',
  interactBlankCard: 'interact_blank_card',
  interactOptionCard: 'interact_option_card',
  interactRed: 'interact_red',
  interactSpeech: 'interact_speech',
  interactYesNoCard: 'interact_yesno_card',
} as const;
export type StyleConfKey = (typeof StyleConfKey)[keyof typeof StyleConfKey];

export const TeacherStreamconf = {
  PULL: 0,
  URL: 1,
} as const;
export type TeacherStreamconf = (typeof TeacherStreamconf)[keyof typeof TeacherStreamconf];

export const FastmodeStudentStream = {
  STOP: 0,
  CONTINUE: 1,
} as const;
export type FastmodeStudentStream = (typeof FastmodeStudentStream)[keyof typeof FastmodeStudentStream];

export const FastmodeOwnStream = {
  STOP: 0,
  CONTINUE: 1,
} as const;
export type FastmodeOwnStream = (typeof FastmodeOwnStream)[keyof typeof FastmodeOwnStream];

export const HasLessonStatus = {
  UN_USE: 0,
  USE: 1,
} as const;
export type HasLessonStatus = (typeof HasLessonStatus)[keyof typeof HasLessonStatus];

export const SignoLocalSource = {
  CLOSE: 0,
  OPEN: 1,
} as const;
export type SignoLocalSource = (typeof SignoLocalSource)[keyof typeof SignoLocalSource];

export const SignoLcsChannel = {
  CLOSE: 0,
  OPEN: 1,
} as const;
export type SignoLcsChannel = (typeof SignoLcsChannel)[keyof typeof SignoLcsChannel];

export const ISliveConf = {
  HIDE: 0,
  LIVE: 1,
} as const;
export type ISliveConf = (typeof ISliveConf)[keyof typeof ISliveConf];

export const ProgressbarVisible = {
  HIDE: 0,
  SHOW: 1,
  AUTO: 2,
} as const;
export type ProgressbarVisible = (typeof ProgressbarVisible)[keyof typeof ProgressbarVisible];

export const NetConfig = {
  CLOSE: 0,
  OPEN: 1,
} as const;
export type NetConfig = (typeof NetConfig)[keyof typeof NetConfig];

export const StyleType = {
  LIVE: 0,
  REPLAY: 1,
} as const;
export type StyleType = (typeof StyleType)[keyof typeof StyleType];

export const BASE_HIDE_AND_SHOW = {
  HIDE: 0,
  SHOW: 1,
} as const;
export type BASE_HIDE_AND_SHOW = (typeof BASE_HIDE_AND_SHOW)[keyof typeof BASE_HIDE_AND_SHOW];

export const BASE_YES_AND_NO = {
  NO: 0,
  YES: 1,
} as const;
export type BASE_YES_AND_NO = (typeof BASE_YES_AND_NO)[keyof typeof BASE_YES_AND_NO];
