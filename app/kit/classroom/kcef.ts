// Calls to the client before which the page may run hooks, for example when the pupil leaves the class.
import { write, writeError } from './log';
import { pageApi } from './pageApi';

type Hook = () => void;
type HostMethods = Record<string, (data: unknown) => unknown>;

declare global {
  interface Window {
    _kcef?: typeof _kcef;
  }
}

const hooks = new Map<string, Hook[]>();
let prefix = '[cef-common]: ';

/** Returns a function that removes the hook. */
export function addBeforeHook(method: string, hook: Hook, first = false): () => void {
  const others = hooks.get(method) ?? [];
  hooks.set(method, first ? [hook, ...others] : [...others, hook]);
  return () =>
    void hooks.set(
      method,
      hooks.get(method)!.filter((other) => other !== hook),
    );
}

export const _kcef = {
  /** If a hook throws, the client is not called and the caller gets the error. Errors of the client are only logged. */
  invokeMethod(name: string, data?: unknown, callback?: (result: unknown) => void): void {
    write(`${prefix}开始触发${name}方法`);
    for (const hook of hooks.get(name) ?? []) hook();
    write(`${prefix}触发了${name}方法`);
    try {
      Promise.resolve((pageApi.invokeMethod as unknown as HostMethods)[name](data))
        .then(callback)
        .catch((error: unknown) => writeError(prefix && `${prefix}err`, error));
    } catch (error) {
      writeError(prefix, error);
    }
  },
};

/** Puts the wrapper on the window. */
export function installKcef({ logPrefix = prefix } = {}): void {
  prefix = logPrefix;
  window._kcef = _kcef;
}

/** Runs one of the client's operations that have no request of their own. Returns null if the operation fails. */
export const executeHostMethod = async (name: string, options?: unknown): Promise<unknown> =>
  pageApi.invokeMethod.executeMethod(name, options);
