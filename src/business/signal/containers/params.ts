// What a container's page learns about the signal that starts or updates it.
import { sep } from 'node:path';
import { pick } from 'lodash-es';
import type { Params } from '@/business/container/types';
import { dataOf } from '../common/signalData';
import type { SignalRecord } from '../types';
import type { ConsumeRecord } from './types';

/** Fields of a signal's data that pages look for at the top of `pageInfo`. */
const PAGE_FIELDS = [
  'tid',
  'interactId',
  'interactui',
  'artInfo',
  'desc',
  'artCategory',
  'liveRoomId',
  'startTimeStamp',
  'shareMap',
];

export const pageInfoOf = (signal: SignalRecord): Params => ({ ...signal, ...pick(dataOf(signal), PAGE_FIELDS) });

export function commonParamsOf({ conf, signal }: ConsumeRecord, isAIClass: 0 | 1): Params {
  return {
    rootPath: conf.rootPath,
    sourceType: conf.sourceType,
    internalProgramPath: `${conf.rootPath}${sep}`,
    interactSourcePath: conf.resourcePath,
    signoData: signal,
    interactId: dataOf(signal).interactId,
    tracePoint: signal.trace_id ? { traceId: signal.trace_id, sigNo: signal.sig_no, smt: signal.smt } : {},
    resourceSplit: conf.resourceSplit,
    isAIClass,
  };
}
