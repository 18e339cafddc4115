import { MASK, redact } from './redact';
import { isSecretName } from './secretNames';

/** An argument that only names the next one: "token", "cookie: ". */
const label = /(?:^|[^\w$-])([\w$-]+)\s*[:=]\s*$|^([\w$-]+)$/;

function isNamed(args: readonly unknown[], index: number): boolean {
  const [value, before] = [args[index], args[index - 1]];
  const isPlain = (typeof value === 'string' && value !== '') || (typeof value === 'number' && value >= 1000);
  if (!isPlain || typeof before !== 'string') return false;
  const found = label.exec(before);
  return found !== null && isSecretName(found[1] ?? found[2] ?? '');
}

/** The arguments of a log call without their secrets. */
export const redactAll = (args: readonly unknown[]): unknown[] =>
  args.map((value, index) => (isNamed(args, index) ? MASK : redact(value)));

/** A line's message: the arguments as a JSON array, without its brackets. Never fails. */
export const messageText = (args: readonly unknown[]): string => JSON.stringify(redactAll(args)).slice(1, -1);
