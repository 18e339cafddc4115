// The services that collect records. They store nothing: tests find the records in the school's `requests`.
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

/**
 * Returns the records of one kind that the log collection has received: "plq_detect", "plq_sign", "plq_pf" or
 * "plq_pctopic".
 */
export const batchRecords = (requests: readonly SchoolRequest[], logType: string): Values[] =>
  requests.filter(({ path, query }) => path === BATCH_PATH && query.logType === logType).map(recordOf);

/** Returns the measuring points, each with the common values that were sent with it. */
export const apmRecords = (requests: readonly SchoolRequest[]): Values[] =>
  requests
    .filter(({ path }) => path === APM_PATH)
    .map(recordOf)
    .map(({ data, ...common }) => ({ ...common, ...(data as Values) }));
