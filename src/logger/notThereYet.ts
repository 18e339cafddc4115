import { IpcLog } from './categories';

const MESSAGE = 'not there yet';

/**
 * Stands in the place of a part of the client that is still to come, and goes when that part is built. It is said in the
 * log; a page that has asked for it gets the answer.
 */
export function notThereYet(what: string): string {
  IpcLog.info(`${what}: ${MESSAGE}`);
  return MESSAGE;
}
