// The collecting services. Records are only taken: tests find them among the school's requests.
import type { Answer, SchoolRequest } from '../answers';
import type { Route } from './route';

type Values = Record<string, unknown>;

export const BATCH_PATH = '/api/frontend/log/batch';
export const APM_PATH = '/eleind';

const taken: Answer = { body: { errNo: 0 } };

function batch({ query }: SchoolRequest): Answer {
  return query.logType && query.authKey ? taken : { status: 403, body: { errNo: 1, errMsg: 'no logType or authKey' } };
}

export const records: readonly Route[] = [
  { method: 'POST', path: '/statlogtj/orvo', answer: () => taken },
  { method: 'POST', path: '/apm/collect', answer: () => taken },
  { method: 'POST', path: BATCH_PATH, answer: batch },
  { method: 'POST', path: APM_PATH, answer: () => taken },
];

const recordOf = ({ body }: SchoolRequest): Values => JSON.parse(body.toString()) as Values;

/** What the log collection has got of one kind: "plq_detect", "plq_sign", "plq_pf" or "plq_pctopic". */
export const batchRecords = (requests: readonly SchoolRequest[], logType: string): Values[] =>
  requests.filter(({ path, query }) => path === BATCH_PATH && query.logType === logType).map(recordOf);

/** The measuring points, each with the values that it came with. */
export const apmRecords = (requests: readonly SchoolRequest[]): Values[] =>
  requests
    .filter(({ path }) => path === APM_PATH)
    .map(recordOf)
    .map(({ data, ...common }) => ({ ...common, ...(data as Values) }));
