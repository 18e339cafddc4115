export { BatchTaskRunner, type BatchConfig, type BatchListener, type FailedItem } from './BatchTaskRunner';
export type { DownloadErrorData } from './DownloadTask';
