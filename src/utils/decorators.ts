import { MAX_RETRY_COUNTER } from './constants';
import { errorJson } from './errors';
import { print } from './print';

// Wrappers for the methods of a class. The wrapped method keeps its name, its receiver and its arguments.

type Method<This, Args extends unknown[], Result> = (this: This, ...args: Args) => Result;

/** Each call first calls `fn` with the same receiver and arguments. */
export function beforeExecute<Receiver, First extends unknown[]>(fn: Method<Receiver, First, unknown>) {
  return <This extends Receiver, Args extends [...First, ...unknown[]], Result>(method: Method<This, Args, Result>) =>
    function (this: This, ...args: Args): Result {
      fn.apply(this, args as unknown as First);
      return method.apply(this, args);
    };
}

/** Each call ends with a call of `fn` with the same receiver and arguments; a promise is not waited for. */
export function afterExecute<Receiver, First extends unknown[]>(fn: Method<Receiver, First, unknown>) {
  return <This extends Receiver, Args extends [...First, ...unknown[]], Result>(method: Method<This, Args, Result>) =>
    function (this: This, ...args: Args): Result {
      const result = method.apply(this, args);
      fn.apply(this, args as unknown as First);
      return result;
    };
}

/** A method that may give up has to say so in its type; what a promise brings is not touched. */
type Tried<Result, Default> = Result extends PromiseLike<unknown> ? Result : Result | Default | undefined;

/**
 * A method that throws gives the default at once; without a default it is called again, three times in all, and then
 * gives nothing. Defaults that count as false (0, "", false, null) are none. Only what is thrown before the method
 * returns is seen: an async method never throws, and the failure of a promise goes to the caller as it is.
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
