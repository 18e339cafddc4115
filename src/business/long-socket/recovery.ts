// Gets the signals of channel 6 that a pupil who comes late still needs.
import { isObject } from '@/utils/kinds';
import type { Fields } from './declare';
import { formatMsgList, type Note, parseNoteDeepData, signalIdOf, signalOf } from './lcs-util';
import { complaint, log } from './log';
import type { Service } from './service';

export interface RoomState {
  /** The id of the last signal that had been sent when the service was asked. Later signals are pulled. */
  lastId: number;
  /** The signals up to `lastId` that still matter. Missing if the service names no container. */
  notes?: Note[];
}

/** Returns nothing if the request has failed. The reply for a room without signals may have no data. */
function dataOf(reply: Fields | undefined): Fields | undefined {
  if (!reply || Number(reply.errNo ?? NaN) !== 0) return undefined;
  return isObject(reply.data) ? reply.data : {};
}

/** Returns nothing unless all pages of the list have come. */
async function getSignalsByParams(
  service: Service,
  ids: unknown,
  below: number,
  signal: AbortSignal,
): Promise<Note[] | undefined> {
  const reply = await service.signalsOf(ids, below, signal);
  if (signal.aborted) return undefined;
  const page = dataOf(reply);
  if (!page) {
    log.error('getSignalsByParams else', reply?.data);
    return undefined;
  }
  const complain = complaint('lastDataDetail parseError: ');
  // The `data` of these signals stays as the service has sent it.
  const notes = parseNoteDeepData(page.msg_list, (text) => signalOf(text, complain) ?? {});
  const next = signalIdOf(page.pre_signal_id);
  // A page that names itself as the next one would be requested without end.
  if (!page.has_more || next === undefined || (next === below && String(page.next_ids) === String(ids))) return notes;
  const earlier = await getSignalsByParams(service, page.next_ids, next, signal);
  return earlier && notes.concat(earlier);
}

/** Returns nothing if the service does not return the state. */
export async function getLastSignalData(service: Service, signal: AbortSignal): Promise<RoomState | undefined> {
  const restored = dataOf(await service.restore(signal));
  if (signal.aborted) return undefined;
  if (!restored) {
    log.error('getLastSignalData false');
    return undefined;
  }
  const lastId = signalIdOf(restored.max_signal_id) ?? 0;
  const containers = formatMsgList(restored.msg_list).interact_contain_id;
  log.info('getLastSignalData sig_id=', lastId, containers);
  if (containers.length === 0) return { lastId };
  log.info('has interact_contain_id');
  // The pages also name a last id, which is later than this one. Continuing from there would skip the signals that were
  // sent between the two requests.
  const notes = await getSignalsByParams(service, containers, lastId + 1, signal);
  // Without these signals the pupil needs all signals from the beginning of the lesson.
  return notes ? { lastId, notes: notes.filter(({ id }) => id <= lastId) } : { lastId: 0 };
}
