import { randomBytes } from 'node:crypto';

const LIFE_MS = 5 * 60_000;

/** Keeps values under names. Each value can be taken once, within five minutes. */
export class Tickets<T> {
  private readonly open = new Map<string, { value: T; until: number }>();

  issue(value: T, name = randomBytes(12).toString('hex')): string {
    for (const [old, { until }] of this.open) if (until < Date.now()) this.open.delete(old);
    this.open.set(name, { value, until: Date.now() + LIFE_MS });
    return name;
  }

  take(name = ''): T | undefined {
    const ticket = this.open.get(name);
    this.open.delete(name);
    return ticket && ticket.until >= Date.now() ? ticket.value : undefined;
  }
}
