import { isFull } from '@/shell/system/disk';

/**
 * The reason why a transfer has failed: it was stopped (`stopped`), the server was silent for too long (`timeout`), the
 * connection, the status or the body was bad (`network`), the disk is full (`diskFull`), or the file cannot be written
 * for another reason (`file`).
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

/** Errors of the file system and of sockets both name the call that has failed. The call tells them apart. */
function faultOf(error: NodeJS.ErrnoException): TransferFault {
  if (isFull(error)) return 'diskFull';
  const { code, syscall, path } = error;
  return path !== undefined || (syscall === 'write' && (code === 'EIO' || code === 'EFBIG')) ? 'file' : 'network';
}

export function asTransferError(cause: unknown): TransferError {
  if (cause instanceof TransferError) return cause;
  const error = cause instanceof Error ? cause : new Error(String(cause));
  return new TransferError(faultOf(error), error.message || 'The connection failed', { cause });
}
