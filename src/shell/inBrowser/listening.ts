import { apply } from './kept';

/**
 * Runs the function. The listeners that it gives to the window stay as long as the window: a page can write itself anew
 * with `document.open`, as exercises and text editors do, and that removes all listeners.
 */
export function listenForGood(begin: () => void): void {
  const { prototype } = EventTarget;
  const original = Reflect.get(prototype, 'addEventListener');
  const all: Parameters<typeof original>[] = [];
  prototype.addEventListener = function (this: EventTarget | undefined, ...listener) {
    // A call without a target means the window.
    if (this && this !== window) return original.apply(this, listener);
    all.push(listener);
    apply(original, window, listener);
  };
  try {
    begin();
  } finally {
    prototype.addEventListener = original;
  }
  // A listener that is still there is not added again.
  const addAll = (): void => {
    for (let index = 0; index < all.length; index++) apply(original, window, all[index]);
  };
  new MutationObserver(addAll).observe(document, { childList: true });
}
