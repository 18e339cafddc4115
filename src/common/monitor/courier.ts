import { finished } from 'node:stream/promises';
import { pickBy } from 'lodash-es';
import { securely } from '@/config/schoolHosts';
import { redact } from '@/logger';
import { exchange } from '../network/transport/exchange';

export type Values = Record<string, unknown>;

const TIMEOUT_MS = 500_000;
/** Each signal makes records. During a burst of signals, more connections would slow the class down. */
export const MOST_UNDER_WAY = 6;
export const MOST_WAITING = 1000;
/** If other records wait, a request without an answer for this long is given up. */
const STALLED_MS = 10_000;

/** A number in one of these fields is a time or an id, even if it looks like a phone number. */
const isOwnNumber = (value: unknown, name: string): boolean =>
  /^(?:t|c?uid|trd|si|ld|cd|lessonid|courseid)$/.test(name) && /^\d+$/.test(String(value));

const withoutSecrets = (record: Values): string =>
  JSON.stringify({ ...(redact(record) as Values), ...pickBy(record, isOwnNumber) });

interface Letter {
  url: string;
  headers: Record<string, string>;
  body: string;
  done: () => void;
  fail: (error: unknown) => void;
}

async function deliver({ url, headers, body }: Letter, signal: AbortSignal): Promise<void> {
  const outgoing = { url: new URL(securely(url)), method: 'POST', headers, body, signal };
  const answer = await exchange({ ...outgoing, timeout: TIMEOUT_MS, isExpendable: true });
  await finished(answer.resume());
}

/** Sends records to the collecting services: each in a request of its own, only once, and without secrets. */
export class Courier {
  private readonly waiting: Letter[] = [];
  /** The running requests with the times at which they began, the oldest first. */
  private readonly underWay = new Map<AbortController, number>();

  constructor(private readonly carry = deliver) {}

  /** Resolves as soon as the service has answered, whatever its answer is. Rejects if the record is lost. */
  post(url: string, record: Values, headers: Record<string, string> = {}): Promise<void> {
    return new Promise((done, fail) => {
      this.waiting.push({ url, headers, body: withoutSecrets(record), done, fail });
      if (this.waiting.length > MOST_WAITING) this.waiting.shift()?.fail(new Error('too many records wait'));
      this.sendWaiting();
      if (this.waiting.length > 0) this.endStalled();
    });
  }

  private sendWaiting(): void {
    for (const letter of this.waiting.splice(0, MOST_UNDER_WAY - this.underWay.size)) {
      const request = new AbortController();
      this.underWay.set(request, performance.now());
      void this.carry(letter, request.signal)
        .then(letter.done, letter.fail)
        .finally(() => {
          this.underWay.delete(request);
          this.sendWaiting();
        });
    }
  }

  private endStalled(): void {
    for (const [request, leftAt] of this.underWay) if (performance.now() - leftAt > STALLED_MS) request.abort();
  }
}

export const courier = new Courier();
