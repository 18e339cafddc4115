// Stored values come from pages and may be of any kind. Views read them with these functions, which return a neutral
// value if a record is missing or of a wrong kind.
import { isObject } from '@/utils/kinds';

export type Fields = Record<string, unknown>;

export const recordOf = (value: unknown): Fields => (isObject(value) ? value : {});

export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** Returns the record's own field, or nothing for a field that every object inherits. */
export function fieldOf(value: unknown, name: string): unknown {
  const record = recordOf(value);
  return Object.hasOwn(record, name) ? record[name] : undefined;
}

/** Returns the value of a JSON text, or nothing for other texts and for values that are no text. */
export function jsonOf(value: unknown): unknown {
  if (typeof value !== 'string') return undefined;
  try {
    return JSON.parse(value) as unknown;
  } catch {
    return undefined;
  }
}
