/** An error as JSON text: its own fields and its message, which plain JSON leaves out. Never fails. */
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

export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));
