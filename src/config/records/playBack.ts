// @offered: this file.

export const sourceType = {
  program: 1,
  lecture: 2,
  playback: 3,
  stream: 4,
  AIModel: 5,
} as const;
export type sourceType = (typeof sourceType)[keyof typeof sourceType];

export const upgrade = {
  unupdata: 0,
  updata: 1,
} as const;
export type upgrade = (typeof upgrade)[keyof typeof upgrade];

export const appType = {
  zhibo: 0,
  neirong: 2,
} as const;
export type appType = (typeof appType)[keyof typeof appType];
