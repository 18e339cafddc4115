import type { Route } from './route';

/** Statistics and log records. They are only taken: tests find them among the school's requests. */
export const records: readonly Route[] = ['/statlogtj/orvo', '/api/frontend/log/batch', '/apm/collect'].map((path) => ({
  method: 'POST',
  path,
  answer: () => ({ body: { errNo: 0 } }),
}));
