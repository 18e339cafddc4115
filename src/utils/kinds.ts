// What a value of unknown kind is. Pages use this file too: nothing of Node here.

const tagOf = (value: unknown): string => Object.prototype.toString.call(value).slice(8, -1);

export const isNumber = (value: unknown): value is number => typeof value === 'number';

export const isArray = (value: unknown): value is unknown[] => Array.isArray(value);

/** An ordinary object or an instance of a class; no list, function, date or other built-in kind. */
export const isObject = (value: unknown): value is Record<string, unknown> => tagOf(value) === 'Object';

/** No answer at all for anything but an ordinary object. */
export function isEmptyObject(value: unknown): boolean | undefined {
  return isObject(value) ? Object.keys(value).length === 0 : undefined;
}

export const isSymbol = (value: unknown): value is symbol => typeof value === 'symbol';

export const isUndefined = (value: unknown): value is undefined => value === undefined;

export const isNull = (value: unknown): value is null => value === null;

/** A plain function; asynchronous ones answer false. */
export const isFunction = (value: unknown): value is (...args: unknown[]) => unknown => tagOf(value) === 'Function';

export const isAsyncFunction = (value: unknown): value is (...args: unknown[]) => Promise<unknown> =>
  tagOf(value) === 'AsyncFunction';

/** A promise, or any object that can be waited for like one. */
export const isPromise = (value: unknown): value is PromiseLike<unknown> =>
  typeof value === 'object' && value !== null && 'then' in value && typeof value.then === 'function';
