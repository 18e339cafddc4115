// Takes the records of crashes, and lists those of a day for the client's crash viewer.
import dayjs from 'dayjs';
import type { Answer, SchoolRequest } from '../answers';
import { given, refused } from './envelope';
import { formFields, formParts } from './form';
import type { Route } from './route';

export const CRASH_PATH = '/uploader/v1/crash';
export const CRASH_LOG_PATH = '/livemonitor/api/crashlog';

const taken: Record<'source' | 'version' | 'uid' | 't' | 'log_id', string>[] = [];

function take(request: SchoolRequest): Answer {
  const { source, version, uid, logId, time } = formFields(request);
  if (!logId || !formParts(request).some(({ filename }) => filename)) return refused('no file or no logId');
  taken.push({ source, version, uid, t: dayjs(time).format('YYYY-MM-DD HH:mm:ss'), log_id: logId });
  return given({});
}

function list({ query: { log_index: month, log_date: day } }: SchoolRequest): Answer {
  if (!/^\d{8}$/.test(day) || day.slice(0, 6) !== month) return refused('no such day');
  return given(taken.filter(({ t }) => dayjs(t).format('YYYYMMDD') === day));
}

export const crashes: readonly Route[] = [
  { method: 'POST', path: CRASH_PATH, answer: take },
  { method: 'GET', path: CRASH_LOG_PATH, answer: list },
];
