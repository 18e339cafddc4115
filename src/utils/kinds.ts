// Tells what an unknown value is. Pages use this file too, so it must not need Node.js.

const tagOf = (value: unknown): string => Object.prototype.toString.call(value).slice(8, -1);

export const isArray = (value: unknown): value is unknown[] => Array.isArray(value);

/** Returns true for ordinary objects and instances of classes, but not for lists, functions, dates and the like. */
export const isObject = (value: unknown): value is Record<string, unknown> => tagOf(value) === 'Object';

// @offered: all that follows.

export const isNumber = (value: unknown): value is number => typeof value === 'number';

/** Returns nothing for anything but an ordinary object. */
export function isEmptyObject(value: unknown): boolean | undefined {
  return isObject(value) ? Object.keys(value).length === 0 : undefined;
}

export const isSymbol = (value: unknown): value is symbol => typeof value === 'symbol';

export const isUndefined = (value: unknown): value is undefined => value === undefined;

export const isNull = (value: unknown): value is null => value === null;

/** Returns false for asynchronous functions. */
export const isFunction = (value: unknown): value is (...args: unknown[]) => unknown => tagOf(value) === 'Function';

export const isAsyncFunction = (value: unknown): value is (...args: unknown[]) => Promise<unknown> =>
  tagOf(value) === 'AsyncFunction';

/** Returns true for promises, and for other objects that can be awaited. */
export const isPromise = (value: unknown): value is PromiseLike<unknown> =>
  typeof value === 'object' && value !== null && 'then' in value && typeof value.then === 'function';
