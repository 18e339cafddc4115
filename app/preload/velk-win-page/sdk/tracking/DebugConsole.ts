import type { Fields } from './types';

/** Limits memory, since a page may stay open all day. */
const MOST_RECORDS = 1000;

export class DebugConsole {
  /** The latest records that were sent. */
  logsCache: Fields[] = [];
  private out: Console | undefined;

  switch(on: boolean): void {
    this.out = on ? console : undefined;
  }

  group = (title: string): void => this.out?.group(' _VD_ ', title);
  groupEnd = (): void => this.out?.groupEnd();
  log = (...values: unknown[]): void => this.out?.log(' _VD_LOG_ ', ...values);
  info = (...values: unknown[]): void => this.out?.log(' _VD_INF_ ', ...values);
  sys = (...values: unknown[]): void => this.out?.log(' _VD_SYS_ ', ...values);
  error = (...values: unknown[]): void => this.out?.log(' _VD_ERR_ ', ...values);

  /** An error of tracking must not reach the page. */
  guarded(label: string, work: () => void): void {
    try {
      work();
    } catch (error) {
      this.error(label, error);
    }
  }

  pushRecord(record: Fields): void {
    if (this.logsCache.push(record) > MOST_RECORDS) this.logsCache.shift();
  }

  // @offered: all that follows.
  clearRecords(): void {
    this.logsCache = [];
  }

  groupRecords(): void {
    this.out?.log(' _VD_RECORDS_GROUP_ ');
    this.group('已打点位');
    this.logsCache.forEach(({ name, lnc, pageUUID }, index) => this.out?.log(index, name, lnc, pageUUID));
    this.groupEnd();
  }

  tableRecords(): void {
    this.out?.log(' _VD_RECORDS_TABLE_ ');
    this.out?.table(this.logsCache, ['name', 'lnc', 'pageUUID']);
  }
}

export const debugConsole = new DebugConsole();
