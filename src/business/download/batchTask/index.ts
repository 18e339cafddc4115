export { BatchTaskRunner, type BatchConfig, type FailedItem } from './BatchTaskRunner';
export type { DownloadErrorData } from './DownloadTask';
