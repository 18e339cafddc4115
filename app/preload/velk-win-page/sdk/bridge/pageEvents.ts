// Events that the host sends when the page is shown, hidden, destroyed or pulled down to refresh.
import type { Calls } from './calls';
import { shared, type Surroundings } from './surroundings';
import type { Callback, PageEvent } from './types';

export const ActionType = {
  PageEnter: 'onPageActive',
  PageLeave: 'onPagePause',
  PageDestroy: 'onPageDestroy',
  AppEnterBackground: 'onEnterBackground',
  AppEnterForeground: 'onEnterForeground',
  PagePullFresh: 'pullRefresh',
} as const;

const readOnly = (name: string, value: unknown): boolean =>
  Reflect.defineProperty(shared, name, { value, writable: false });

export function createPageEvents({ isOlder, debug }: Surroundings, { postMessageHybrid }: Calls) {
  const lists = shared.callbackList ?? (isOlder ? {} : { test: 0 as const });
  if (isOlder) shared.callbackList ??= lists;
  else readOnly('callbackList', lists);
  const listOf = (name: string): Callback[] | undefined => (Array.isArray(lists[name]) ? lists[name] : undefined);

  function listen(name: string, listener: Callback): void {
    debug(`listen:${name}`);
    lists[name] = [...(listOf(name) ?? []), listener];
  }

  function trigger(this: unknown, name: string, ...values: unknown[]): false | undefined {
    debug(`trigger:${name}`);
    const listeners = listOf(name);
    if (!listeners?.length) return false;
    for (const listener of listeners) Reflect.apply(listener, this, values);
    return undefined;
  }

  function remove(name: string, listener?: Callback): false | undefined {
    debug(`remove:${name}`);
    const listeners = listOf(name);
    if (!listeners) return false;
    lists[name] = listeners.filter((one) => one !== listener);
    return undefined;
  }

  const earlier = shared.NATIVE_CALLBACK;
  if (isOlder) {
    // If the page also has a current copy of the SDK, `NATIVE_CALLBACK` is read-only, and that copy calls the
    // listeners of both.
    Reflect.set(shared, 'NATIVE_CALLBACK', ({ action_type: type, data }: PageEvent) => {
      const known = [...(shared.extroActionTypePool ?? []), ...Object.values(ActionType)];
      if (known.includes(type)) trigger(type, data);
      else debug('unknown action_type', type);
    });
  } else if (earlier?.writable !== false) {
    const entry = (event: PageEvent): void => {
      if (trigger(event.action_type, event.data) === false) earlier?.(event);
    };
    readOnly('NATIVE_CALLBACK', Object.assign(entry, { writable: false }));
  }

  const on =
    (name: string) =>
    (listener: Callback = () => {}) => {
      listen(name, listener);
      return { remove: () => remove(name, listener) };
    };

  return {
    listen,
    trigger,
    remove,
    onPageEnter: on(ActionType.PageEnter),
    onPageLeave: on(ActionType.PageLeave),
    onPageDestroy: on(ActionType.PageDestroy),
    onPagePullFresh: (listener?: Callback) => ({
      ...on(ActionType.PagePullFresh)(listener),
      pullRefreshFinish: (): void => void postMessageHybrid('pullRefreshFinish'),
    }),
    onNativeCallback: (name: string, listener?: Callback) => {
      if (isOlder) (shared.extroActionTypePool ??= []).push(name);
      return on(name)(listener);
    },
  };
}
