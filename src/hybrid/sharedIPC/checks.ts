// Small checks of what pages send. A check also gives the handler the type of its argument.

/** Whether a value is of a kind. */
export type Check<T> = (value: unknown) => value is T;
export type Checked<C> = C extends Check<infer T> ? T : never;

/** For arguments that nobody reads, and for arguments whose handler copes with any value. */
export const anything = (_value: unknown): _value is unknown => true;
export const text = (value: unknown): value is string => typeof value === 'string';

/**
 * For what is only described: `shape<Size>` says that the value is a `Size`. Nobody looks at answers of the client
 * itself.
 */
export const shape = <T>(_value: unknown): _value is T => true;

export const listOf =
  <T>(check: Check<T>): Check<T[]> =>
  (value): value is T[] =>
    Array.isArray(value) && value.every(check);

/** An object with these members; it may have more. */
export const record =
  <Members extends Record<string, Check<unknown>>>(
    members: Members,
  ): Check<{ [Name in keyof Members]: Checked<Members[Name]> }> =>
  (value): value is { [Name in keyof Members]: Checked<Members[Name]> } =>
    typeof value === 'object' &&
    value !== null &&
    Object.entries(members).every(([name, check]) => check((value as Record<string, unknown>)[name]));
