import { MAX_RETRY_COUNTER } from './constants';
import { errorJson } from './errors';
import { print } from './print';

// Wrappers for the methods of a class. The wrapped method keeps its name, its receiver and its arguments.

type Method<This, Args extends unknown[], Result> = (this: This, ...args: Args) => Result;

/** A method that may give up can return nothing, so its type says that. The value of a promise stays as it is. */
type Tried<Result, Default> = Result extends PromiseLike<unknown> ? Result : Result | Default | undefined;

/**
 * When the method throws, the caller gets the default. Without a default, the method is called again, at most three
 * times in all, and then returns nothing. A default of 0, "", false or null counts as none. The failure of a promise
 * goes to the caller, so this does nothing for async methods.
 */
export function tryCatchDecorator<Default = undefined>(defaultValue?: Default) {
  return <This, Args extends unknown[], Result>(
    method: Method<This, Args, Result>,
    { name }: ClassMethodDecoratorContext,
  ) =>
    function (this: This, ...args: Args): Tried<Result, Default> {
      for (let attempt = 1; attempt <= MAX_RETRY_COUNTER; attempt++) {
        try {
          return method.apply(this, args) as Tried<Result, Default>;
        } catch (error) {
          if (defaultValue) return defaultValue as Tried<Result, Default>;
          print('TryCatch', 'ERROR', `An error occurred in method ${String(name)}, error detail: ${errorJson(error)}`);
        }
      }
      print('TryCatch', 'ERROR', `method:${String(name)} Exceeded maximum number of retries, giving up!!!`);
      return undefined as Tried<Result, Default>;
    };
}

// @offered: all that follows.

/** Calls `fn` before each call of the method, with the same receiver and arguments. */
export function beforeExecute<Receiver, First extends unknown[]>(fn: Method<Receiver, First, unknown>) {
  return <This extends Receiver, Args extends [...First, ...unknown[]], Result>(method: Method<This, Args, Result>) =>
    function (this: This, ...args: Args): Result {
      fn.apply(this, args as unknown as First);
      return method.apply(this, args);
    };
}

/** Calls `fn` after each call of the method, with the same receiver and arguments. It does not wait for a promise. */
export function afterExecute<Receiver, First extends unknown[]>(fn: Method<Receiver, First, unknown>) {
  return <This extends Receiver, Args extends [...First, ...unknown[]], Result>(method: Method<This, Args, Result>) =>
    function (this: This, ...args: Args): Result {
      const result = method.apply(this, args);
      fn.apply(this, args as unknown as First);
      return result;
    };
}
