// The page's modules by name. One runs at the first request for it; every later request gets the same result.

type Make = () => unknown;

const makers = new Map<string, Make>();
const made = new Map<string, unknown>();

/** Answers the request for it, so that other code asks without knowing the name. */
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

// For plain scripts of the page. One that has a function of this name already keeps it.
(globalThis as { request?: typeof request }).request ??= request;
