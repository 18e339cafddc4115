/** Writes a line to the console, which the client copies into its log. */
// eslint-disable-next-line no-console -- the only place where the device pages write plain lines
export const log = (line: string): void => console.log(line);

export const logFailure = (what: string, error: unknown): void => {
  const { name, message } = error as Partial<Error>;
  console.error(what, `${name}: ${message}`);
};
