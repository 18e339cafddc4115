export { asTransferError, TransferError, type TransferFault } from './errors';
export type { TransferProgress } from './progress';
export { transfer, type TransferOptions, type Transferred } from './transfer';
