// Works out what the overlay for an answer's result shows.
import { taggedLog } from '@kit/classroom/log';
import type { ResultLoop } from '../../art/results';

export const log = taggedLog('[common-ui] [ResultFeedback]');

export const AnswerResultType = {
  AnswerRight: 0,
  NotPartake: 1,
  NotAnswer: 2,
  Partake: 3,
  AnswerWrong: 4,
  KeepTrying: 11,
} as const;
export const LevelLabel = { None: 0, Excellent: 1, Elite: 2, SuperStudent: 3, God: 4 } as const;
export const LabelPosition = { Front: 0, Back: 1 } as const;

type SkinLoop = 'rightBackLot' | 'wrongBackLot' | 'noJoinBackLot' | 'activeBackLot';

export interface AnswerData {
  componentName?: string;
  type?: number;
  creditClerk?: string;
  energyClerk?: string;
  tipsContent?: string;
  label?: number;
  labelPosition?: number;
  /** Not empty if the question was added to the pupil's book of mistakes. */
  collectSubject?: string;
  rightAnswer?: string;
  selfAnswer?: string;
  isPlayBack?: boolean;
  /** 1 in a room that shows credits. */
  scoreStatus?: number;
  appConfig?: { label?: { labelId: number; labelUrl: string }[] };
  hasThemePath?: string | boolean;
  primarySkinKey?: string;
  skin?: Partial<Record<SkinLoop, string>>;
}

interface Look {
  loop: ResultLoop;
  skinLoop?: SkinLoop;
  style: 'right' | 'wrong' | 'not-partake';
}

const { AnswerRight, NotPartake, NotAnswer, Partake, AnswerWrong, KeepTrying } = AnswerResultType;
const absent: Look = { loop: 'not-partake', skinLoop: 'noJoinBackLot', style: 'not-partake' };
const looks: Record<number, Look> = {
  [AnswerRight]: { loop: 'right', skinLoop: 'rightBackLot', style: 'right' },
  [NotPartake]: absent,
  [NotAnswer]: absent,
  [Partake]: { loop: 'partake', skinLoop: 'activeBackLot', style: 'right' },
  [AnswerWrong]: { loop: 'wrong', skinLoop: 'wrongBackLot', style: 'wrong' },
  [KeepTrying]: { loop: 'keep-trying', style: 'right' },
};

function labelOf({ label = LevelLabel.None, labelPosition = LabelPosition.Back, appConfig }: AnswerData) {
  if (label === LevelLabel.None) return undefined;
  if (!Object.values<number>(LevelLabel).includes(label)) return void log.error('显示文案标签有问题: ', label);
  if (!Array.isArray(appConfig?.label)) return void log.error('初始化数据有异常，未获取到label');
  const url = appConfig.label.findLast(({ labelId }) => labelId === label)?.labelUrl;
  const hasPlace = Object.values<number>(LabelPosition).includes(labelPosition);
  return url && hasPlace ? { url, isInFront: labelPosition === LabelPosition.Front } : undefined;
}

export function resultOf(data: AnswerData) {
  const { type = AnswerRight, selfAnswer = '', rightAnswer = '', tipsContent, isPlayBack } = data;
  const { loop, skinLoop, style } = looks[type] ?? looks[AnswerRight];
  const hasGains = style !== 'not-partake' && !isPlayBack;
  const hasSkin = skinLoop && data.hasThemePath && data.primarySkinKey;
  const tip = String(tipsContent ?? '');
  return {
    loop,
    /** The name of the animation in the room's skin, if the skin should be tried first. */
    skinFile: hasSkin ? (data.skin?.[skinLoop] ?? '').replace('.json', '') : undefined,
    sound: style === 'right' ? ('right' as const) : ('wrong' as const),
    credit: (hasGains && data.scoreStatus === 1 && data.creditClerk) || '',
    energy: (hasGains && data.energyClerk) || '',
    label: style === 'right' ? labelOf(data) : undefined,
    tip: type === NotAnswer ? tip.replace('积极作答', '积极参与') : tip,
    /** Shown instead of the tip. */
    answers:
      type === AnswerWrong && !isPlayBack && selfAnswer !== rightAnswer ? { selfAnswer, rightAnswer } : undefined,
    isCollected: Boolean(data.collectSubject),
  };
}

export type Result = ReturnType<typeof resultOf>;
