import { isObject } from 'lodash-es';

export type Fields = Record<string, unknown>;

/** What comes from a file or a stored record can be anything. */
export const fieldsOf = (value: unknown): Fields => (isObject(value) ? (value as Fields) : {});

/** Minutes are not capped: "121:05". */
export const formatMinSec = (seconds: number): string =>
  [seconds / 60, seconds % 60].map((part) => String(Math.floor(part)).padStart(2, '0')).join(':');
