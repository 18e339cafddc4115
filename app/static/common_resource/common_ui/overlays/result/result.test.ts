// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { type AnswerData, type Result, resultOf } from './result';

const data: AnswerData = {
  ...{
    tipsContent: '积极作答，积极作答',
    creditClerk: '+5',
    energyClerk: '+2',
    scoreStatus: 1,
    selfAnswer: 'A',
    rightAnswer: 'B',
  },
  ...{ hasThemePath: '/skin', primarySkinKey: '5', skin: { rightBackLot: 'yes.json', noJoinBackLot: 'away.json' } },
  label: 2,
  appConfig: { label: ['old', 'new'].map((labelUrl) => ({ labelId: 2, labelUrl })) },
};

test.each<[AnswerData, Partial<Result>]>([
  [
    { type: 7 },
    { loop: 'right', sound: 'right', skinFile: 'yes', credit: '+5', label: { url: 'new', isInFront: false } },
  ],
  [
    { type: 2 },
    { loop: 'not-partake', sound: 'wrong', tip: '积极参与，积极作答', credit: '', energy: '', label: undefined },
  ],
  [{ type: 4 }, { skinFile: '', answers: { selfAnswer: 'A', rightAnswer: 'B' }, energy: '+2', label: undefined }],
  [{ type: 4, selfAnswer: 'B' }, { answers: undefined }],
  [
    { type: 4, isPlayBack: true },
    { answers: undefined, credit: '', energy: '' },
  ],
  [{ type: 11 }, { loop: 'keep-trying', sound: 'right', skinFile: undefined }],
  [
    { hasThemePath: '', scoreStatus: 0 },
    { skinFile: undefined, credit: '', energy: '+2' },
  ],
  [{ labelPosition: 0 }, { label: { url: 'new', isInFront: true } }],
  [{ labelPosition: 2 }, { label: undefined }],
  [{ appConfig: {} }, { label: undefined }],
])('the result of %j', (given, shown) => {
  expect(resultOf({ ...data, ...given })).toMatchObject(shown);
});
