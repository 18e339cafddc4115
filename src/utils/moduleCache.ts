/**
 * Remembers the most recently used lists, up to a capacity. Of a list that no longer fits, the key is kept until `pop`
 * returns it, so that the caller can remove its files.
 */
export class LRUCache<Value> {
  /** The least recently used first. */
  private readonly held = new Map<string, Value[]>();
  private readonly pushedOut = new Set<string>();

  constructor(private readonly capacity: number) {}

  put(key: string, value: Value[]): void {
    this.remove(key);
    this.held.set(key, value);
    if (this.held.size <= this.capacity) return;
    const [oldest] = this.held.keys();
    this.held.delete(oldest);
    this.pushedOut.add(oldest);
  }

  /** Returns an empty list for a key that is not held. */
  get(key: string): Value[] {
    const value = this.held.get(key);
    if (!value) return [];
    this.held.delete(key);
    this.held.set(key, value);
    return value;
  }

  remove(key: string): void {
    this.held.delete(key);
    this.pushedOut.delete(key);
  }

  /** Returns a key that no longer fits. Each key is returned only once. */
  pop(): string | undefined {
    const [key] = this.pushedOut;
    if (key !== undefined) this.pushedOut.delete(key);
    return key;
  }

  getLocalKeys(): string[] {
    return [...this.held.keys()];
  }

  size(): number {
    return this.held.size;
  }
}

const caches = new Map<string, LRUCache<string>>();

const moduleCache = {
  /** The first call for a module sets its capacity. */
  put(moduleName: string, key: string, value: string[], capacity = 2): void {
    let cache = caches.get(moduleName);
    if (!cache) caches.set(moduleName, (cache = new LRUCache(capacity)));
    cache.put(key, value);
  },
  get: (moduleName: string, key: string): string[] => caches.get(moduleName)?.get(key) ?? [],
  remove: (moduleName: string, key: string): void => caches.get(moduleName)?.remove(key),
  pop: (moduleName: string): string | undefined => caches.get(moduleName)?.pop(),
  getLocalKeys: (moduleName: string): string[] => caches.get(moduleName)?.getLocalKeys() ?? [],
  size: (moduleName: string): number => caches.get(moduleName)?.size() ?? 0,
};

/** One cache for each module, shared by the whole process. */
export const getModuleLRUCache = () => moduleCache;
