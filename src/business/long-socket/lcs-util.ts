// Addresses of the service, and the reading of what it sends. No frame makes these functions throw.
import { LCS_ALI, LCS_TX } from '@/apis';
import { LCSManagerLog } from '@/logger';
import { isArray, isObject } from '@/utils/kinds';
import type { DataCentre, Fields } from './declare';
import { excerpt, reasonOf } from './log';

/** The origin of endpoints that are given as paths. Throws for a `noteUrl` that is no address. */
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

/** What a JSON text holds; a text that is none, and every other value, as it is. */
function parsed(value: unknown, complaint?: string): unknown {
  if (typeof value !== 'string') return value;
  try {
    return JSON.parse(value);
  } catch (error) {
    if (complaint) LCSManagerLog.error(complaint, reasonOf(error), excerpt(value));
    return value;
  }
}

export const formatMsg = (text: string): unknown => (text ? parsed(text) : {});

/** The record that a value is or, as JSON text, holds. */
export function recordOf(value: unknown, complaint: string): Fields | undefined {
  const record = parsed(value, complaint);
  return isObject(record) ? record : undefined;
}

/** The records of the normal channel's list. What is no record is no signal to anybody, and goes. */
export function msgListStructure(list: unknown): Fields[] {
  if (!isArray(list)) {
    LCSManagerLog.info('msgListStructure ', typeof list);
    return [];
  }
  const records = list.map((item) => parsed(item, 'msgListStructure JSON parse ERROR')).filter(isObject);
  if (records.length < list.length) LCSManagerLog.error('msgListStructure no records:', list.length - records.length);
  return records;
}

/** A record with its `data` parsed too, where that is JSON text. */
export function parseDeepData(value: unknown): Fields | undefined {
  const record = recordOf(value, 'parseDeepData: ');
  return typeof record?.data === 'string' ? { ...record, data: parsed(record.data, 'parseDeepData: ') } : record;
}

/** A signal of channel 6. One that cannot be read has no record, but takes up its id all the same. */
export interface Note {
  id: number;
  record?: Fields;
}

export function signalIdOf(value: unknown): number | undefined {
  const id = typeof value === 'string' && value ? Number(value) : value;
  return typeof id === 'number' && Number.isSafeInteger(id) && id >= 0 ? id : undefined;
}

export function parseNoteDeepData(items: unknown[], parse = parseDeepData): Note[] {
  const notes = items.filter(isObject).flatMap((item) => {
    const id = signalIdOf(item.signal_id);
    if (id === undefined) return [];
    const record = parse(item.msg_data);
    return { id, record: record && { ...record, sig_id: id } };
  });
  if (notes.length < items.length) LCSManagerLog.error('parseNoteDeepData no signal_id:', items.length - notes.length);
  return notes;
}

/** The containers that the first item of a restore reply names. */
export function formatMsgList(list: unknown): { signal_id?: unknown; interact_contain_id: unknown[] } {
  const first: unknown = isArray(list) ? list[0] : undefined;
  if (!isObject(first)) return { interact_contain_id: [] };
  const data = recordOf(recordOf(first.msg_data, 'parseError')?.data, 'parseError');
  const ids = parsed(data?.interact_contain_id, 'parseError');
  return { signal_id: first.signal_id, interact_contain_id: isArray(ids) ? ids : [] };
}
