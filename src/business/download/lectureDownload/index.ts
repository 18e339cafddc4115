export * from './description';
export { LectureDownload, roomNeededBy, type Reporter, type RunOptions } from './LectureDownload';
