export { LoggerHelper, loggerHelper } from './loggerHelper';
export type { UploadClient } from './uploadForm';
