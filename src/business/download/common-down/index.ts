export { BatchDownload, type BatchItem } from './BatchDownload';
export { CommonDown } from './CommonDown';
export { Downloader } from './Downloader';
export { downloadFile, type DownloadFileConfig } from './CommonDown';
export { type SimpleCallback, SimpleNodeDownload } from './SimpleNodeDownload';
