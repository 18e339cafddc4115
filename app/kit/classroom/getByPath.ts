import { get } from 'lodash-es';

/** The value below a dotted path; null for whatever is missing on the way. */
export const getByPath = (record: unknown, path: unknown): unknown =>
  typeof path === 'string' ? ((get(record, path.split('.')) as unknown) ?? null) : null;
