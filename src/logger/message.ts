import { type Cut, isNumbered, MASK, redact } from './redact';
import { isSecretName } from './secretNames';

/** An argument that only names the next one: "token", "cookie: ". */
const label = /(?:^|[^\w$-])([\w$-]+)\s*[:=]\s*$|^([\w$-]+)$/;

function nameOf(args: readonly unknown[], index: number): string {
  const before = args[index - 1];
  const found = typeof before === 'string' ? label.exec(before) : null;
  return found?.[1] ?? found?.[2] ?? '';
}

function shown(value: unknown, name: string, cut: Cut | undefined): unknown {
  const isPlain = (typeof value === 'string' && value !== '') || (typeof value === 'number' && value >= 1000);
  if (isPlain && isSecretName(name)) return MASK;
  return isNumbered(name, value) ? value : redact(value, cut);
}

/** Returns the arguments of a log call without their secrets. */
export const redactAll = (args: readonly unknown[], cut?: Cut): unknown[] =>
  args.map((value, index) => shown(value, nameOf(args, index), cut));

/** Signals and answers are logged as they come. A huge one must not fill the disk and the next upload. */
const mostShown = 100_000;

/** Any page can ask for addresses of megabytes. For a reader of the log, the beginning is enough. */
const longAddress = /(https?:\/\/[^\s"\\]{2000})[^\s"\\]+/g;

/** Returns a line's message: the arguments as a JSON array, without the brackets. Never fails. */
export function messageText(args: readonly unknown[]): string {
  const cut = { left: 2 * mostShown, unread: 0 };
  // Secrets are masked before, since half of one could not be recognised.
  const text = JSON.stringify(redactAll(args, cut)).slice(1, -1).replace(longAddress, '$1…');
  const isWhole = cut.unread === 0 && text.length <= mostShown;
  return isWhole ? text : `${text.slice(0, mostShown)}… (${text.length + cut.unread} characters)`;
}
