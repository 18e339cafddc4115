/**
 * Builds errors with a fixed code, so callers need not parse messages.
 */
export type ErrorCode = 'ERR_NOT_FINISHED' | 'ERR_CHECKSUM_MISMATCH';

export const newError = (message: string, code: ErrorCode): Error & { code: ErrorCode } =>
  Object.assign(new Error(message), { code });
