import { commonData } from '@/data/commonData';
import { memoryData } from '@/data/memoryData';
import type { SignFrom, SignLogCode } from '@/enum/log';
import { MemoryKey } from '@/enum/storeKeys';
import { isObject } from '@/utils/kinds';
import { isMac } from '@/utils/platform';
import type { Values } from './courier';
import { knownMachine } from './tool';

export const UploadType = { WIN: 'windows', MAC: 'macOS' } as const;

/** The fields of a signal from which records are made. The signal's content does not go into them. */
export type LoggedSignal = Partial<Record<'sig_no' | 'sig_v' | 'trace_id' | 'room_id' | 'lesson_id' | 'data', unknown>>;

const text = (value: unknown): string | undefined =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : undefined;

/** Returns the record for one step of a signal, or nothing if the signal has no id by which it can be followed. */
export function signalRecord(signal: LoggedSignal, node: SignLogCode, from: SignFrom): Values | undefined {
  const first = Number(signal.sig_v) === 1 ? signal : undefined;
  const traceId = first ? first.trace_id : isObject(signal.data) && signal.data.traceId;
  if (!traceId) return undefined;
  const known = knownMachine();
  const uid = text(memoryData.get(MemoryKey.UID));
  const now = String(Date.now());
  return {
    cd: text(commonData.getCourseId()),
    ld: text(commonData.getLessonId()) || text(first ? first.lesson_id : 0),
    trd: text(traceId),
    si: first ? text(first.room_id) : '',
    uid,
    cuid: uid,
    mg: text(signal.sig_no),
    no: '9',
    ro: String(node),
    t: now,
    li: now,
    xt: '3',
    crcl: 1,
    av: known?.VersionName,
    an: known?.appName,
    sp: isMac ? UploadType.MAC : UploadType.WIN,
    smt: String(from),
    crt: commonData.getRoomType(),
  };
}
