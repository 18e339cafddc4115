// All that other modules need for logging. `setup.ts` and `paths.ts` are imported separately, because they read the
// configuration, whose modules import this file.
export * from './categories';
export { category, category as getLogger, category as setup, CategoryConsole } from './categoryConsole';
export { consoleAction, consoleErrAction, consoleWarnAction } from './consoleHook';
export { feLogger } from './feLogger';
export { rememberLogin } from './logins';
export { rememberPupil } from './pupilWords';
export { redact } from './redact';
export { flushLogs } from './state';
