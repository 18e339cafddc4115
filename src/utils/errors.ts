/** Returns an error as JSON text, with its own fields and its message, which plain JSON leaves out. Never fails. */
export function errorJson(error: unknown): string {
  if (!(error instanceof Error)) return jsonOf(error) ?? String(error);
  const { name, message } = error;
  const own: object = error;
  return jsonOf({ name, message, ...own }) ?? JSON.stringify({ name, message });
}

function jsonOf(value: unknown): string | undefined {
  try {
    return JSON.stringify(value);
  } catch {
    // Cyclic values have no JSON form.
    return undefined;
  }
}

/** Some code throws plain records. Their message is the member `message`, or else the whole record as text. */
export function messageOf(error: unknown): string {
  if (typeof error !== 'object' || error === null) return String(error);
  if ('message' in error && typeof error.message === 'string') return error.message;
  return jsonOf(error) ?? `{${Object.keys(error).join()}}`;
}
