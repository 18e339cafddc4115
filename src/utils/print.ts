/**
 * Writes a line to standard output. Once the category logs are set up, lines that begin with a log category and a level
 * ("TryCatch", "ERROR", ...) go to these logs. This file cannot import them, because they import this folder.
 * Pages use this file too, so it must not use Node.js.
 */
export function print(...parts: unknown[]): void {
  // eslint-disable-next-line no-console -- the category logs listen to exactly this function
  console.log(...parts);
}
