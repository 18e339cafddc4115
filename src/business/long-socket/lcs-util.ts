// Addresses of the service, and functions that read its messages. These functions do not throw, whatever a frame holds.
import { attempt, isError } from 'lodash-es';
import { LCS_ALI, LCS_TX } from '@/apis';
import { isList, listOf, valuesOf } from '@/enum/answers';
import { LCSManagerLog } from '@/logger';
import { isObject } from '@/utils/kinds';
import type { DataCentre, Fields } from './declare';
import { type Complain, complaint } from './log';

/** Returns the origin for endpoints that are given as paths. Throws if `noteUrl` is needed and is not an address. */
export function getScsOrigin({ scsPathDomain, noteUrl, idcTag }: DataCentre): string {
  if (scsPathDomain) return isAddress(scsPathDomain) ? scsPathDomain : `https://${scsPathDomain}`;
  if (noteUrl) return new URL(noteUrl).origin;
  return `https://${idcTag?.includes('ALI') ? LCS_ALI : LCS_TX}`;
}

const isAddress = (text: string): boolean => /^https?:\/\//.test(text);

export function getWsUrl(centre: DataCentre, connSign: string | undefined) {
  const origin = getScsOrigin(centre);
  const whole = (url = '') => (!url || isAddress(url) ? url : origin + url);
  const urls = { scsUrl: whole(centre.scsUrl), messageUrl: whole(centre.messageUrl) };
  const [plain, secure] = [`ws://${centre.wsHost}:${centre.wsPort}`, `wss://${centre.wssHost}:${centre.wssPort}`];
  LCSManagerLog.info('getWsUrl', origin, urls, plain, secure);
  const path = `/elive?secsign=${connSign}`;
  return { ...urls, wsUrl: plain + path, wssUrl: secure + path };
}

/** Parses JSON text. Returns other texts and values as they are. */
function parsed(value: unknown, complain?: Complain): unknown {
  if (typeof value !== 'string') return value;
  try {
    return JSON.parse(value);
  } catch (error) {
    complain?.((error as SyntaxError).message, value);
    return value;
  }
}

export const formatMsg = (text: string): unknown => (text ? parsed(text) : {});

/** Returns a value that is a record, or the record that a JSON text holds. */
export function recordOf(value: unknown, complain: Complain): Fields | undefined {
  const record = parsed(value, complain);
  return isObject(record) ? record : undefined;
}

/** The router turns these fields into texts and numbers. If one cannot be a text, that would fail the whole batch. */
const PLAIN_FIELDS = [
  'sig_no',
  'msg_id',
  'sig_uid',
  'time_produce',
  'trace_id',
  'to_lessonid',
  'lessonId',
  'lesson_id',
];

const hasText = (value: unknown): boolean => typeof value !== 'object' || !isError(attempt(String, value));

/** Returns nothing if the value cannot be used as a signal. */
export function signalOf(value: unknown, complain: Complain): Fields | undefined {
  const record = recordOf(value, complain);
  if (record && PLAIN_FIELDS.every((name) => hasText(record[name]))) return record;
  complain('no signal');
  return undefined;
}

/** Returns the signals in a list of the normal channel. */
export function msgListStructure(list: unknown): Fields[] {
  if (!isList(list)) {
    LCSManagerLog.info('msgListStructure ', typeof list);
    return [];
  }
  const complain = complaint('msgListStructure JSON parse ERROR');
  return listOf(list)
    .map((item) => signalOf(item, complain))
    .filter((signal) => signal !== undefined);
}

/** Like `signalOf`, but also parses `data` if this is JSON text. */
export function parseDeepData(value: unknown, complain = complaint('parseDeepData: ')): Fields | undefined {
  const record = signalOf(value, complain);
  return typeof record?.data === 'string' ? { ...record, data: parsed(record.data, complain) } : record;
}

/** A signal of channel 6. If it cannot be read, it has no record, but its id is still not a gap. */
export interface Note {
  id: number;
  record?: Fields;
}

export function signalIdOf(value: unknown): number | undefined {
  const id = typeof value === 'string' && value ? Number(value) : value;
  return typeof id === 'number' && Number.isSafeInteger(id) && id >= 0 ? id : undefined;
}

export function parseNoteDeepData(list: unknown, parse = parseDeepData): Note[] {
  const items = listOf(list);
  const complain = complaint('parseDeepData: ');
  const notes = items.filter(isObject).flatMap((item) => {
    const id = signalIdOf(item.signal_id);
    if (id === undefined) return [];
    const record = parse(item.msg_data, complain);
    return { id, record: record && { ...record, sig_id: id } };
  });
  if (notes.length < items.length) LCSManagerLog.error('parseNoteDeepData no signal_id:', items.length - notes.length);
  return notes;
}

/** Returns the containers that the first item of a restore reply names. */
export function formatMsgList(list: unknown): { signal_id?: unknown; interact_contain_id: unknown[] } {
  const [first] = listOf(list);
  if (!isObject(first)) return { interact_contain_id: [] };
  const complain = complaint('parseError');
  const data = recordOf(recordOf(first.msg_data, complain)?.data, complain);
  const ids = parsed(data?.interact_contain_id, complain);
  return { signal_id: first.signal_id, interact_contain_id: valuesOf(ids).filter((id) => id !== null) };
}
