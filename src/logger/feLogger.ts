import { FeLog } from './categories';
import { logState } from './state';

const lineBreak = /[\n\r\u2028\u2029]/;
const noise = /\b(?:debug|trace)\b/i;

/** Writes one line of a page's console, but no debugging lines. `prefix` names the window or view. */
export function feLogger(prefix: string, msg: string): void {
  if (!logState.allPageLines && noise.test(msg) && !lineBreak.test(msg)) return;
  FeLog.info(`${prefix} ${msg}`);
}
