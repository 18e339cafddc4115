/** HTTP status codes that callers test. */
export const responseCode = {
  SUCCESS: 200,
  INVALID_ERROR: 400,
  UN_AUTHORIZED: 401,
  FORBIDDEN: 403,
  NOT_FOUND: 404,
  NOT_ACCEPT_ABLE: 406,
  INTERNAL_SERVER_ERROR: 500,
  SERVER_UNAVAIL_ABLE: 503,
} as const;
export type responseCode = (typeof responseCode)[keyof typeof responseCode];
