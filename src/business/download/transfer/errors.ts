/**
 * Why a transfer did not end in a file: it was `stopped`, the server stayed silent (`timeout`), the connection, the
 * status or the body was bad (`network`), the disk has no room (`diskFull`), or the `file` cannot be made otherwise.
 */
export type TransferFault = 'stopped' | 'timeout' | 'network' | 'diskFull' | 'file';

export class TransferError extends Error {
  override readonly name = 'TransferError';

  constructor(
    readonly fault: TransferFault,
    message: string,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}

/** Errors of the file system name the call that failed, and so do those of sockets; only the calls differ. */
function faultOf({ code, syscall, path }: NodeJS.ErrnoException): TransferFault {
  if (code === 'ENOSPC' || code === 'EDQUOT') return 'diskFull';
  return path !== undefined || (syscall === 'write' && (code === 'EIO' || code === 'EFBIG')) ? 'file' : 'network';
}

export function asTransferError(cause: unknown): TransferError {
  if (cause instanceof TransferError) return cause;
  const error = cause instanceof Error ? cause : new Error(String(cause));
  return new TransferError(faultOf(error), error.message || 'The connection failed', { cause });
}
