/** Writes to the page's console, whose lines the client keeps in the log of the pages. */
// eslint-disable-next-line no-console -- the only place where these scripts write plain lines
export const write = (...parts: unknown[]): void => console.log(...parts);
