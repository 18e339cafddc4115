import { isObject } from '@/utils/kinds';
import type { SignalData, SignalRecord } from '../types';

/** Returns a signal's `data` as a record. In signals that restore the state of a class, `data` is JSON text. */
export function dataOf({ data }: SignalRecord): SignalData {
  const value: unknown = typeof data === 'string' ? parsed(data) : data;
  return isObject(value) ? value : {};
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
