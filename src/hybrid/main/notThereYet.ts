import { IpcLog } from '@/logger';

const MESSAGE = 'not there yet';

/**
 * What pages can ask for already, though the part of the client that does it is still to come: it is said in the log
 * and to the page.
 */
export function notThereYet(what: string): string {
  IpcLog.info(`${what}: ${MESSAGE}`);
  return MESSAGE;
}
