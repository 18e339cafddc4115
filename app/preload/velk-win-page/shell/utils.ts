import { type DebouncedFunc, type DebounceSettings, debounce as plainDebounce } from 'lodash-es';

/**
 * Appends parameters, even if the address already has one of that name. The existing query may be signed, so it stays
 * as it is.
 */
export function appendQuery(url: string, record: Record<string, string | number>): string {
  const added = Object.entries(record).map((pair) => pair.map(encodeURIComponent).join('='));
  if (added.length === 0) return url;
  const address = new URL(url);
  address.search = [address.search.slice(1), ...added].filter(Boolean).join('&');
  return address.href;
}

export function debounce<Args extends unknown[], Result>(
  fn: (...args: Args) => Result,
  wait = 1500,
  /** `executing` runs at every call. */
  { executing, ...options }: DebounceSettings & { executing?: () => void } = {},
): DebouncedFunc<typeof fn> {
  const debounced = plainDebounce(fn, wait, options);
  if (!executing) return debounced;
  return Object.assign(function (this: unknown, ...args: Args) {
    executing();
    return debounced.apply(this, args);
  }, debounced);
}
