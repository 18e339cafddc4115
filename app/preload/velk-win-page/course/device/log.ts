/** A line for the client's log of the pages, into which it copies the console of the home window. */
// eslint-disable-next-line no-console -- the only place where the device pages write plain lines
export const log = (line: string): void => console.log(line);

export const logFailure = (what: string, error: unknown): void => {
  const { name, message } = error as Partial<Error>;
  console.error(what, `${name}: ${message}`);
};
