// @offered: this file.

/** Nodes of the room layout; `room` is the root. */
export const ViewId = {
  room: 10001,
  course: 10002,
  side: 10003,
  myAvatar: 10004,
  team: 10005,
  teacherAvatar: 10007,
  assistTeacherChat: 10008,
  center: 10009,
  header: 10010,
  main: 10011,
  student: 11000,
} as const;
export type ViewId = (typeof ViewId)[keyof typeof ViewId];

/** `streamType` of the stream configuration. */
export const StreamType = {
  RTC: 1,
  RTMP: 2,
} as const;
export type StreamType = (typeof StreamType)[keyof typeof StreamType];

export const SignInStatus = {
  SignIn: 1,
  NoSignIn: 2,
  WaitSignIn: 3,
} as const;
export type SignInStatus = (typeof SignInStatus)[keyof typeof SignInStatus];
