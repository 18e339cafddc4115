import { type Fields, isRecord } from './types';

/** Converts all values. Leaves out those that cannot be converted, for example an object that contains itself. */
export function mapFields<Value>(record: Fields, convert: (value: unknown) => Value): Record<string, Value> {
  const fields = Object.entries(record).flatMap(([key, value]) => {
    try {
      return [[key, convert(value)] as const];
    } catch (error) {
      console.warn('rec encode error', key, error);
      return [];
    }
  });
  return Object.fromEntries(fields);
}

/** Half of a character, left where a text was cut. `encodeURIComponent` throws on it. */
const HALF_CHARACTER = /\p{Surrogate}/gu;

function written(value: unknown): string {
  const holdsRecords = [value].flat().some(isRecord);
  const text = holdsRecords ? JSON.stringify(value) : String((value as string | undefined) ?? '');
  return encodeURIComponent(text.replace(HALF_CHARACTER, '\uFFFD'));
}

/** Sends records as requests for an image, whose answer nobody reads. */
export class Beacons {
  private latestTime: unknown;
  /** Addresses of the records from the latest millisecond. */
  private readonly latest = new Set<string>();

  send(url: string, record: Fields): void {
    const fields = Object.entries(mapFields(record, written)).filter(([, text]) => text !== '');
    const address = `${url}?${fields.map((field) => field.join('=')).join('&')}`;
    if (record.t !== this.latestTime) this.latest.clear();
    this.latestTime = record.t;
    // Cards that come into view together make equal records, but a page loads the same image only once.
    if (this.latest.has(address))
      fetch(address, { mode: 'no-cors', credentials: 'include', cache: 'no-store' }).catch(() => {});
    else new Image().src = address;
    this.latest.add(address);
  }
}
