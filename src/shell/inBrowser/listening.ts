/**
 * Runs the function. The listeners that it gives to the window stay as long as the window: a page can write itself anew
 * with `document.open`, as exercises and text editors do, and that removes all listeners.
 */
export function listenForGood(begin: () => void): void {
  const add = window.addEventListener.bind(window);
  const all: Parameters<typeof add>[] = [];
  window.addEventListener = (...listener: Parameters<typeof add>) => {
    all.push(listener);
    add(...listener);
  };
  try {
    begin();
  } finally {
    Reflect.deleteProperty(window, 'addEventListener');
  }
  // A listener that is still there is not added again.
  const addAll = (): void => all.forEach((listener) => add(...listener));
  new MutationObserver(addAll).observe(document, { childList: true });
}
