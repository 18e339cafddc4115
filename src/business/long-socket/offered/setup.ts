// @offered: the client itself calls the socket manager directly.
import { onPCStageChange } from '@/business/room/stage';
import { LCS_EVENT, PC_STAGE_ENUM } from '@/config/businessConfig';
import { eventHub } from '@/utils/events';
import type { SocketConfig } from '../roomParameters';
import { socketManager } from '../SocketManager';
import { systemClock, Timer } from '../timers';

const CONNECT_AFTER = 1000;

export const LCSState = { hasInit: false, hasConnect: false, hasBindEvent: false };

/**
 * Lets events control the long connection: `LCS_INIT` with the room's configuration prepares it, the class connects it
 * when the room is ready, and `LCS_SET_CLOSE` or the end of the class closes it. Further calls do nothing.
 */
export function setup(manager = socketManager): void {
  if (LCSState.hasBindEvent) return;
  LCSState.hasBindEvent = true;
  const start = new Timer(systemClock);
  const closed = (): void => {
    start.cancel();
    LCSState.hasInit = LCSState.hasConnect = false;
    eventHub.emit(LCS_EVENT.LCS_HAS_CLOSED);
  };

  eventHub.on(LCS_EVENT.LCS_INIT, (config: SocketConfig) => {
    manager._bootstrap(config);
    if (LCSState.hasInit) closed();
    LCSState.hasInit = true;
  });
  eventHub.on(LCS_EVENT.LCS_SET_CLOSE, () => {
    manager._stop();
    closed();
  });
  onPCStageChange((stage) => {
    if (stage === PC_STAGE_ENUM.EXIT_ROOM) eventHub.emit(LCS_EVENT.LCS_SET_CLOSE);
    if (stage !== PC_STAGE_ENUM.ENTER_ROOM_READY || LCSState.hasConnect) return;
    LCSState.hasConnect = true;
    start.once(CONNECT_AFTER, () => {
      manager._start();
      eventHub.emit(LCS_EVENT.LCS_HAS_CONNECTED);
    });
  });
}
