// The player's milestones, for the client's monitoring log.
import { pageApi } from '../page';

const PlayerUbsTarget = { START_INIT: 1, START_PLAY: 2, START_RENDER: 3, SEEK_COMPLETE: 4 } as const;
const PlayerErrorCode = { INIT_ERROR: 1 } as const;

export const reportMilestone = (name: keyof typeof PlayerUbsTarget): void =>
  void pageApi.monitor?.nodePlayerUbs({ target: PlayerUbsTarget[name] });

export const reportPlayerError = (): void =>
  void pageApi.monitor?.nodePlayerError({ extcode: PlayerErrorCode.INIT_ERROR });
