// @offered: the client itself only needs the logger of `../log.ts`.
import { LCSManagerLog as category } from '@/logger';
import { BaseConsole } from '../log';

export { log as LCSManagerLog } from '../log';
export const SocketLiteLog = new BaseConsole('SOCKETLITE');
export const WsLog = new BaseConsole('WS');
export const NsockLog = new BaseConsole('NSOCK');

/** Returns a function that writes log lines of an older module. */
export const createSimpleLogger =
  (module: string) =>
  (...args: unknown[]): void =>
    category.info(`【OLD${module}】`, ...args);
