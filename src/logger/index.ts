// The face of the logs. The set-up (./setup) and the paths (./paths) read the configuration, whose modules log
// themselves: they are imported on their own.
export * from './categories';
export { category, category as getLogger, category as setup, CategoryConsole } from './categoryConsole';
export { consoleAction, consoleErrAction, consoleWarnAction } from './consoleHook';
export { feLogger } from './feLogger';
export { rememberPupil } from './pupilWords';
export { MASK, redact } from './redact';
export { flushLogs } from './state';
