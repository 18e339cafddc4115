import { LCS_EVENT, SOCKET_CHANNEL, SP_EVENT } from '@/config/businessConfig';
import { SignalSetupLog as log } from '@/logger';
import { eventHub } from '@/utils/events';
import type { SignalRecord } from '../types';
import type { Addressee, SignalFilter } from './SignalFilter';

/** Logs and filters a batch from the long connection. Newer and older room pages both begin with these steps. */
export function admit(
  filter: SignalFilter,
  addressee: Addressee,
  signals: SignalRecord[],
  channel: SOCKET_CHANNEL | undefined,
): SignalRecord[] {
  const names = signals.map(({ sig_no, sig_id, time_produce, msg_id }) =>
    channel === SOCKET_CHANNEL.NOTE ? `${sig_no}_${time_produce}_${sig_id}` : `${sig_no}_${msg_id}`,
  );
  log.info(`长连接发出数据: ${channel} ${signals.length} ${names.join()}`);
  const ours = channel === SOCKET_CHANNEL.NORMAL ? filter._filterLessonId(addressee, signals) : signals;
  return filter._filterOperatedSignal(ours);
}

/** Removes all listeners for signals. They must listen again in the next room. */
export function dropSignalListeners(): void {
  eventHub.removeAllListeners(LCS_EVENT.LCS_ON_MESSAGE);
  eventHub.removeAllListeners(SP_EVENT.SP_ON_MESSAGE);
}
