const EMPTY = 'about:blank';

/**
 * A page gets no new windows: an address that it wants to open in one opens in the person's own browser. Many pages
 * open an empty window when they are clicked, and set its address once their server has answered. They get an object
 * that looks like an empty window, and opens the address as soon as it is set.
 */
export function openOnceAddressed(): void {
  const open = window.open.bind(window);
  window.open = (address = '', ...rest) => {
    const made = open(address, ...rest);
    // The page may have named one of its frames or itself. These are no new windows and are returned as they are.
    const isNew = made?.top === made && made !== window.top;
    return made && isNew && ['', EMPTY].includes(String(address)) ? makeWaiting(made, open) : made;
  };
}

function makeWaiting(made: Window, open: (address: string) => unknown): Window {
  let closed = false;
  const lead = (address: unknown): void => {
    if (!closed) open(new URL(String(address), document.baseURI).href);
    closed = true;
  };
  const location = { assign: lead, replace: lead, toString: () => EMPTY };
  Object.defineProperty(location, 'href', { get: () => EMPTY, set: lead });
  const close = (): void => void (closed = true);
  return new Proxy(made, {
    get(_, name) {
      const own = { location, closed, close };
      const value: unknown = Reflect.get(Object.hasOwn(own, name) ? own : made, name);
      // The browser's own functions work on real windows only.
      return typeof value === 'function' ? (value.bind(made) as unknown) : value;
    },
    set: (_, name, value) => (name === 'location' ? (lead(value), true) : Reflect.set(made, name, value)),
  });
}
