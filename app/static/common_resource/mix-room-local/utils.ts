import { isObject } from 'lodash-es';

export type Fields = Record<string, unknown>;

/** What comes from a file or a stored record can be anything. */
export const fieldsOf = (value: unknown): Fields => (isObject(value) ? (value as Fields) : {});
