// The black list of a course names signals of recorded lessons that are not played.
import { isObject } from '@/utils/kinds';
import type { SignalRecord } from '../types';

interface PathRule {
  /** The path to a field of the signal: names joined by "/". */
  key?: unknown;
  /** The value that the field must have, or a list of such values. */
  value?: unknown;
}

export interface IgnoreRule {
  signalNo?: string;
  /** "100-110", both ends included. */
  range?: string;
  /** Ignores every signal with this number or in this range. */
  full?: boolean;
  /** Ignores every signal with this value, whatever its number is. */
  path?: PathRule;
}

export function ignoreRulesOf(blackList: unknown): IgnoreRule[] {
  if (!isObject(blackList)) return [];
  return Object.entries(blackList).map(([key, value]) => ({
    ...(key.includes('-') ? { range: key } : { signalNo: key }),
    ...(Object.keys(value ?? {}).length === 0 ? { full: true } : { path: value as PathRule }),
  }));
}

function hasNumber({ signalNo, range }: IgnoreRule, number: number): boolean {
  if (range === undefined) return number !== 0 && number === Number(signalNo);
  const [first, last] = range.split('-').map(Number);
  return first <= number && number <= last;
}

function hasValue({ key, value }: PathRule, signal: SignalRecord): boolean {
  if (typeof key !== 'string') return false;
  const found = key.split('/').reduce<unknown>((outer, name) => (outer as SignalRecord | null)?.[name] || null, signal);
  return Array.isArray(value) ? value.includes(found) : value === found;
}

export const isIgnored = (rules: readonly IgnoreRule[], signal: SignalRecord): boolean =>
  rules.some((rule) => (rule.path ? hasValue(rule.path, signal) : rule.full && hasNumber(rule, Number(signal.sig_no))));

export const handleIgnoreSignal = (rules: readonly IgnoreRule[], signals: readonly SignalRecord[]): SignalRecord[] =>
  signals.filter((signal) => !isIgnored(rules, signal));
