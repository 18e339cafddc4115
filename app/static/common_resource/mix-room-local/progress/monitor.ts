// The player's milestones, for the client's monitoring log.
import { pageApi } from '../page';

const PlayerUbsTarget = { START_INIT: 1, START_PLAY: 2, START_RENDER: 3, SEEK_COMPLETE: 4 } as const;
/** This page reports only the first. */
const PlayerErrorCode = {
  INIT_ERROR: 1,
  RENDER_ERROR: 2,
  CANVAS_ERROR: 3,
  STREAM_ERROR: 4,
  PULL_STREAM_ERROR: 5,
  NETWORK_ERROR: 6,
} as const;

export const reportMilestone = (name: keyof typeof PlayerUbsTarget): void =>
  void pageApi.monitor?.nodePlayerUbs({ target: PlayerUbsTarget[name] });

export const reportPlayerError = (): void =>
  void pageApi.monitor?.nodePlayerError({ extcode: PlayerErrorCode.INIT_ERROR });
