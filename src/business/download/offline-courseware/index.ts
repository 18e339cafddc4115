export { LectureDownloadManager } from './LectureDownloadManager';
export { createTempM3U8File, serveOfflineLessons } from './playback';
