// The page's modules by name. A module runs at its first request; later requests get the same result.

type Make = () => unknown;

const makers = new Map<string, Make>();
const made = new Map<string, unknown>();

/** Returns a function that requests the module, so that our own code does not need its name. */
export function define<Module>(name: string, make: () => Module): () => Module {
  makers.set(name, make);
  return () => request(name) as Module;
}

export function request(name: string): unknown {
  if (!made.has(name)) {
    const make = makers.get(name);
    if (!make) throw new Error(`There is no module ${name}`);
    made.set(name, make());
  }
  return made.get(name);
}

const page = globalThis as { request?: typeof request };

// For plain scripts of the page. If the page already has a `request` function, it keeps that.
page.request ??= request;

/**
 * Lets the page's scripts request modules that are not there yet. They get a promise for each, since its file must be
 * loaded first; what is there now, they still get at once.
 */
export function loadLater(load: () => Promise<unknown>): void {
  if (page.request !== request) return;
  const present = new Set(makers.keys());
  page.request = (name) => (present.has(name) ? request(name) : load().then(() => request(name)));
}
