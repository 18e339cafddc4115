// The numbers with which the study services describe an action of a course card.

/** How strongly an action is suggested. It never blocks a click. */
export const GuideState = { LOCKED: 1, STRONG_GUIDE: 2, WEAK_GUIDE: 3, FINISHED: 4 } as const;

export const GuideStateClass: Readonly<Partial<Record<number, string>>> = {
  [GuideState.LOCKED]: 'locked',
  [GuideState.STRONG_GUIDE]: 'strong-guide',
  [GuideState.WEAK_GUIDE]: 'weak-guide',
  [GuideState.FINISHED]: 'finished',
};

export const ExpandActionType = { COMMON: 0, GOTO_ROOM: 1 } as const;

/** Only `ANIMATION` looks different from the others. */
export const BtnShowType = { NOT_SHOW: 0, BUTTON: 1, TEXT: 2, ANIMATION: 3 } as const;
