// The names by which the library in a class page and the overlay page in its view understand each other.
import { write, writeError } from '../classroom/log';
import { mirrored } from '../classroom/mirrored';

export { ActionName } from './actionNames';

export const CommonUIType = mirrored(
  'Preload',
  'Dialog',
  'Toast',
  'HelpCenter',
  'ResultFeedback',
  'EnergyShow',
  'ScreenshotAnimation',
  'CameraUpload',
  'Knockblackboard',
  'BigSkill',
  'SinglePraise',
);
export type CommonUIType = keyof typeof CommonUIType;

/** These kinds have nothing to click, so mouse and keys go to the class below them. */
export const onlyShowing: readonly string[] = [
  CommonUIType.Preload,
  CommonUIType.Toast,
  CommonUIType.ScreenshotAnimation,
  CommonUIType.SinglePraise,
  CommonUIType.Knockblackboard,
  CommonUIType.BigSkill,
];

/** Each of these kinds covers the class with a box that waits for the pupil. */
export const boxes: readonly string[] = [CommonUIType.Dialog, CommonUIType.HelpCenter, CommonUIType.CameraUpload];

/** In this order: one view shared by several kinds, one view for each kind, and a new view for each opening. */
export const CommonUIProp = mirrored('ResidentMultiple', 'ResidentSingle', 'TransientSingle');
export type CommonUIProp = keyof typeof CommonUIProp;

export const CommonUIEvent = mirrored(
  'onConfirmClick',
  'onCloseClick',
  'createCommonUiBv',
  'commonUiBVHotWordShow',
  'commonUiChatBoxShow',
);
export type CommonUIEvent = keyof typeof CommonUIEvent;

export const ResourceType = {
  program: 1,
  lecture: 2,
  playback: 3,
  stream: 4,
  AIModel: 5,
  CocosUrl: 6,
  UiConfig: 9,
  lbpSignal: 10,
  skinInClass: 11,
  skinDownload: 12,
} as const;
export type ResourceType = (typeof ResourceType)[keyof typeof ResourceType];

export const COMMON_UI_RESIDENT_MULTIPLE = 'COMMON_UI_RESIDENT_MULTIPLE';
export const COMMON_UI_KEY_CODE_RESET = 'COMMON_UI_KEY_CODE_RESET';
export const H5_COMMON_UI_NEW = 'H5_COMMON_UI_NEW';

export type ResidencyLists = Record<CommonUIProp, readonly CommonUIType[]>;

export const residencyLists: ResidencyLists = {
  ResidentMultiple: [],
  ResidentSingle: ['EnergyShow'],
  TransientSingle: [
    'Toast',
    'Dialog',
    'HelpCenter',
    'ScreenshotAnimation',
    'ResultFeedback',
    'CameraUpload',
    'Knockblackboard',
    'BigSkill',
    'SinglePraise',
  ],
};

/** A kind that is listed twice keeps its first entry. */
export function getCommonUITypeOption(lists: ResidencyLists): ReadonlyMap<string, { prop: CommonUIProp }> {
  const options = new Map<string, { prop: CommonUIProp }>();
  for (const prop of Object.values(CommonUIProp)) {
    for (const kind of lists[prop]) {
      if (options.has(kind))
        writeError(`[CommonUITypeOption] ${kind} 已存在，只支持设置一个业务类型，需在开发阶段解决`);
      else options.set(kind, { prop });
    }
  }
  write('getCommonUITypeOption', Object.fromEntries(options));
  return options;
}

export const residentSingleName = (kind: CommonUIType): string => `COMMON_UI_RESIDENT_SINGLE_${kind}`;

const residentSingleNames = residencyLists.ResidentSingle.map(residentSingleName);
write('getResidentSingleName', residentSingleNames);

export const isResidentName = (viewName: string): boolean =>
  viewName === COMMON_UI_RESIDENT_MULTIPLE || residentSingleNames.includes(viewName);
