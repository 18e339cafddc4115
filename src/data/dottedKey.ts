// "appInfo.uid" is the member `uid` of what is stored under "appInfo". Keys come from pages too.

/** Members through which a key would reach an object's prototype. */
const refused = ['__proto__', 'constructor', 'prototype'];

/**
 * Returns the members that a key names, or null for a key that is refused. A name that contains a dot can only stand in
 * a list of names.
 */
export function membersOfKey(key: string | readonly string[]): [string, ...string[]] | null {
  const [first = '', ...others] = typeof key === 'string' ? key.split('.') : key;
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

/**
 * Returns a new root in which the member is set. It shares all other members with the given root, which stays as it is.
 * Values on the way to the member that are no objects become objects.
 */
export function withMember(root: unknown, names: readonly string[], value: unknown): unknown {
  const [name, ...deeper] = names;
  if (name === undefined) return value;
  const parent = isObject(root) ? root : {};
  // A member far behind a list's end would fill the file with empty places.
  if (Array.isArray(parent) && !(/^\d+$/.test(name) && Number(name) <= parent.length)) {
    throw new RangeError(`"${name}" is no place in a list of ${parent.length}`);
  }
  const member = withMember(Object.hasOwn(parent, name) ? parent[name] : undefined, deeper, value);
  return Array.isArray(parent) ? Object.assign([...parent], { [name]: member }) : { ...parent, [name]: member };
}

/** Returns a root without the member, in the same way. */
export function withoutMember(root: unknown, names: readonly string[]): unknown {
  const [name, ...deeper] = names;
  if (name === undefined || !isObject(root) || !Object.hasOwn(root, name)) return root;
  if (deeper.length > 0) {
    const member = withoutMember(root[name], deeper);
    return member === root[name] ? root : withMember(root, [name], member);
  }
  if (Array.isArray(root)) return name === 'length' ? root : root.toSpliced(Number(name), 1);
  return Object.fromEntries(Object.entries(root).filter(([other]) => other !== name));
}
