// Values for resources that are downloaded in advance. @offered: this file.
import { sourceType as playBackSourceType } from './playBack';

export { appType, upgrade } from './playBack';

export const sourceType = { ...playBackSourceType, CocosUrl: 6, UiConfig: 9 } as const;
export type sourceType = (typeof sourceType)[keyof typeof sourceType];

export const coursewareDisasterFlag = {
  close: 0,
  on: 1,
} as const;
export type coursewareDisasterFlag = (typeof coursewareDisasterFlag)[keyof typeof coursewareDisasterFlag];

export const coursewareDisasterUserSwitch = {
  dotshow: 0,
  show: 1,
} as const;
export type coursewareDisasterUserSwitch =
  (typeof coursewareDisasterUserSwitch)[keyof typeof coursewareDisasterUserSwitch];

export const DestStatus = {
  class: 0,
  group: 1,
  signin: 2,
} as const;
export type DestStatus = (typeof DestStatus)[keyof typeof DestStatus];

export const PackageType = {
  main: 1,
  follow: 2,
} as const;
export type PackageType = (typeof PackageType)[keyof typeof PackageType];

export const CocosListEffective = {
  Close: 0,
  Open: 1,
} as const;
export type CocosListEffective = (typeof CocosListEffective)[keyof typeof CocosListEffective];
