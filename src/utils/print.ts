/**
 * Writes a line to standard output. A line that begins with a log category and a level ("TryCatch", "ERROR", ...) is
 * taken over by the category logs once these are set up; the logs themselves cannot be imported from here.
 * Pages use this file too: nothing of Node here.
 */
export function print(...parts: unknown[]): void {
  // eslint-disable-next-line no-console -- the category logs listen to exactly this function
  console.log(...parts);
}
