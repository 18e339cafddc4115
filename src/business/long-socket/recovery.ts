// What a pupil who comes late has to be told of channel 6.
import { isArray, isObject } from '@/utils/kinds';
import type { Fields } from './declare';
import { formatMsgList, type Note, parseNoteDeepData, signalIdOf, signalOf } from './lcs-util';
import { complaint, log } from './log';
import type { Service } from './service';

export interface RoomState {
  /** The last signal that had been sent when the service was asked. What comes after it is pulled. */
  lastId: number;
  /** The signals up to it that still matter; absent when the service names no container. */
  notes?: Note[];
}

/** A room in which nothing has been said yet may come without data. */
function dataOf(reply: Fields | undefined): Fields | undefined {
  if (reply?.errNo !== 0) return undefined;
  return isObject(reply.data) ? reply.data : {};
}

/** Nothing unless all pages have come. */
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
  // Their `data` stays as the service has sent it.
  const notes = parseNoteDeepData(
    isArray(page.msg_list) ? page.msg_list : [],
    (text) => signalOf(text, complain) ?? {},
  );
  const next = signalIdOf(page.pre_signal_id);
  // A page that leads to itself would be asked for without end.
  if (!page.has_more || next === undefined || (next === below && String(page.next_ids) === String(ids))) return notes;
  const earlier = await getSignalsByParams(service, page.next_ids, next, signal);
  return earlier && notes.concat(earlier);
}

/** Nothing when the service does not tell. */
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
  // The pages name a last id too, a later one. To go on from there would skip what was sent between the requests.
  const notes = await getSignalsByParams(service, containers, lastId + 1, signal);
  // Without them the pupil needs the lesson from its beginning.
  return notes ? { lastId, notes: notes.filter(({ id }) => id <= lastId) } : { lastId: 0 };
}
