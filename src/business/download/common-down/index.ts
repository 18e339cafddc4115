export { BatchDownload, type BatchItem } from './BatchDownload';
export { CommonDown } from './CommonDown';
export { Downloader } from './Downloader';
export { downloadFile, type DownloadFileConfig } from './downloadFile';
export { type SimpleCallback, SimpleNodeDownload } from './SimpleNodeDownload';
