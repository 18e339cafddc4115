import { BATCH, trackingUrl } from '@/apis';
import { secretSetting } from '@/config/runtimeConfig';
import { courier, type Values } from './courier';

const recordKey = secretSetting('logAuthKey', 'mavotre');

const kinds = {
  health: { address: BATCH, logType: 'plq_detect', authKey: secretSetting('healthAuthKey', 'qrm_pondels') },
  signal: { address: BATCH, logType: 'plq_sign', authKey: recordKey },
  performance: { address: BATCH, logType: 'plq_pf', authKey: recordKey },
  tracing: { address: trackingUrl, logType: 'plq_pctopic', authKey: recordKey },
} as const;

/** Sends one record to the school's log collection. Rejects if the record is lost. */
export function postBatch(kind: keyof typeof kinds, record: Values): Promise<void> {
  const { address, ...query } = kinds[kind];
  return courier.post(`${address}?${new URLSearchParams(query)}`, record);
}
