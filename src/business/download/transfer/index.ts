export { TransferError, type TransferFault } from './errors';
export { isPartialName } from './names';
export type { TransferProgress } from './progress';
export { transfer, type TransferOptions, type Transferred } from './transfer';
