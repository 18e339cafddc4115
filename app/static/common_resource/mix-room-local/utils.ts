import { isObject } from 'lodash-es';

export type Fields = Record<string, unknown>;

/** Values from files and stored records can be anything. */
export const fieldsOf = (value: unknown): Fields => (isObject(value) ? (value as Fields) : {});
