export type HeaderValue = string | string[];

/** Names do not depend on the letter case. */
export const sanitizeKey = (name: string): string => name.trim().toLowerCase();

export const sanitizeValue = (value: unknown): string => String(value).trim();

const cleaned = (value: unknown): HeaderValue =>
  Array.isArray(value) ? value.map(sanitizeValue) : sanitizeValue(value);

export class Headers {
  private readonly map = new Map<string, HeaderValue>();

  /** Entries without a value are left out. */
  constructor(entries: Readonly<Record<string, unknown>> = {}) {
    for (const [name, value] of Object.entries(entries)) if (value) this.set(name, value);
  }

  /** Returns the values of a list joined with ",", and null for an unknown name. @offered */
  get(name: string): string | null {
    const value = this.map.get(sanitizeKey(name));
    return Array.isArray(value) ? value.join(',') : (value ?? null);
  }

  set(name: string, value: unknown): void {
    this.map.set(sanitizeKey(name), cleaned(value));
  }

  /** @offered */
  append(name: string, value: unknown): void {
    const old = this.map.get(sanitizeKey(name));
    this.set(name, old === undefined ? value : [old, value].flat());
  }

  has(name: string): boolean {
    return this.map.has(sanitizeKey(name));
  }

  delete(name: string): void {
    this.map.delete(sanitizeKey(name));
  }

  raw(): Record<string, HeaderValue> {
    return Object.fromEntries(this.map);
  }
}
