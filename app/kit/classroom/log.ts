// The page's log. The client copies each line of the console into its files, so each is masked before it gets there.
import { redact } from '@/logger/redact';
import { mirrored } from './mirrored';

export const LogModule = mirrored(
  'pages',
  'request',
  'signal',
  'follow',
  'container',
  'media',
  'player',
  'system',
  'commonData',
  'action',
  'invokeMethod',
  'mixRoomChange',
  'proxyBVManager',
  'createBV',
  'lectureAction',
  'remark',
);
export type LogModule = keyof typeof LogModule;

const LEVELS = ['trace', 'debug', 'info', 'warn', 'error'] as const;
type Level = (typeof LEVELS)[number];
type Write = (...values: unknown[]) => void;
export type Logger = Record<Level, Write>;

export interface LoggerOptions {
  repository: string;
  modules: readonly LogModule[];
  /** The lowest level that is written: 0 is "trace", 2 is "info". */
  level: number;
  timeShow: boolean;
}

declare global {
  interface Window {
    StuLogger?: Partial<Record<LogModule, Logger>>;
  }
}

function textOf(value: unknown): string {
  const masked = redact(value);
  return typeof masked === 'string' ? masked : String(JSON.stringify(masked));
}

const writer =
  (method: 'log' | 'warn' | 'error'): Write =>
  (...values) =>
    // eslint-disable-next-line no-console -- the only place where classroom pages write lines
    console[method](values.map(textOf).join(' '));

/** These write plain lines, whatever the logger's level. */
export const write = writer('log');
export const writeWarning = writer('warn');
export const writeError = writer('error');

const byLevel = <Value>(make: (level: Level) => Value) =>
  Object.fromEntries(LEVELS.map((level) => [level, make(level)])) as Record<Level, Value>;

const writers: Logger = { trace: write, debug: write, info: write, warn: writeWarning, error: writeError };

export const classroomLoggerOptions: LoggerOptions = {
  repository: 'mix',
  modules: Object.values(LogModule),
  level: import.meta.env.PROD ? 2 : 0,
  timeShow: false,
};

/** Puts `StuLogger` on the window. A page that logs before it calls this gets the logger of a classroom page. */
export function installLogger({ repository, modules, level, timeShow } = classroomLoggerOptions) {
  const loggerOf = (module: LogModule): Logger =>
    byLevel((name) => (...values) => {
      if (LEVELS.indexOf(name) < level) return;
      const time = timeShow ? `[${new Date().toTimeString().slice(0, 8)}]` : '';
      writers[name](`${time}[${repository}][${module}][${name}]`, ...values);
    });
  return (window.StuLogger = Object.fromEntries(modules.map((module) => [module, loggerOf(module)])));
}

export const {
  trace: logTrace,
  debug: logDebug,
  info: logInfo,
  warn: logWarn,
  error: logError,
} = byLevel(
  (level) =>
    (module: LogModule, ...values: unknown[]): void =>
      (window.StuLogger ?? installLogger())[module]?.[level](...values),
);

const byModule = { trace: logTrace, debug: logDebug, info: logInfo, warn: logWarn, error: logError };

/** The logger of the module "pages", with these values in front of each line. */
export const taggedLog = (...tag: string[]): Logger =>
  byLevel(
    (level) =>
      (...values) =>
        byModule[level](LogModule.pages, ...tag, ...values),
  );

export const pageLog = taggedLog();

/** What the page plug-ins give every component. */
export const logProperties = {
  $info: pageLog.info,
  $debug: pageLog.debug,
  $warn: pageLog.warn,
  $error: pageLog.error,
  $trace: pageLog.trace,
};
