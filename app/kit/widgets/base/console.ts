// Lines for the console, which the client copies into its log files.
import { redactText } from '@/logger/redactText';
import { define } from './registry';

function textOf(value: unknown): string {
  try {
    return redactText(String(JSON.stringify(value)));
  } catch (error) {
    return String(error);
  }
}

export function log(...values: unknown[]): void {
  // eslint-disable-next-line no-console -- the only place where widgets write plain lines
  console.log(values.map((value) => `${textOf(value)}, `).join(''));
}

define('win-common:widget/common/win-console/win-console', () => ({ log }));
