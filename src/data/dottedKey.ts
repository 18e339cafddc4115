// "appInfo.uid" is the member `uid` of what is stored under "appInfo". Keys come from pages too.

/** Members through which a key would reach an object's prototype. */
const refused = ['__proto__', 'constructor', 'prototype'];

/** Returns the members that a key names, or null for a key that is refused. */
export function membersOfKey(key: string): [string, ...string[]] | null {
  const [first = '', ...others] = key.split('.');
  return [first, ...others].some((name) => refused.includes(name)) ? null : [first, ...others];
}

const isObject = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null;

export function readMember(root: unknown, names: readonly string[]): unknown {
  let value = root;
  for (const name of names) {
    if (!isObject(value) || !Object.hasOwn(value, name)) return undefined;
    value = value[name];
  }
  return value;
}

/** Returns the root with the member set. Values on the way to the member that are no objects become objects. */
export function withMember(root: unknown, names: readonly string[], value: unknown): unknown {
  const [name, ...deeper] = names;
  if (name === undefined) return value;
  const parent = isObject(root) ? root : {};
  // A member far behind a list's end would fill the file with empty places.
  if (Array.isArray(parent) && !(/^\d+$/.test(name) && Number(name) <= parent.length)) {
    throw new RangeError(`"${name}" is no place in a list of ${parent.length}`);
  }
  parent[name] = withMember(Object.hasOwn(parent, name) ? parent[name] : undefined, deeper, value);
  return parent;
}

export function withoutMember(root: unknown, names: readonly string[]): unknown {
  const parent = readMember(root, names.slice(0, -1));
  const name = names.at(-1);
  if (!isObject(parent) || name === undefined || !Object.hasOwn(parent, name)) return root;
  if (!Array.isArray(parent)) delete parent[name];
  else if (name !== 'length') parent.splice(Number(name), 1);
  return root;
}
