export { LoggerHelper, loggerHelper } from './loggerHelper';
