/** Writes a message as one line. JSON may contain two characters at which Node.js also ends a line. */
export const lineOf = (message: object): string =>
  `${JSON.stringify(message).replaceAll('\u2028', '\\u2028').replaceAll('\u2029', '\\u2029')}\n`;
