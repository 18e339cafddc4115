export { BatchTaskRunner, type BatchConfig, type FailedItem } from './BatchTaskRunner';
export { type DownloadErrorData, endPause } from './DownloadTask';
