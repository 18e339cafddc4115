import type { CommonStore } from './commonStore';
import { commonDataTable, type CommonDataRow } from './table';

type Table = typeof commonDataTable;
type ValueOf<Row> = Row extends { read: (stored: never) => infer Value } ? Value : unknown;

export type CommonDataReaders = {
  [P in keyof Table as Table[P] extends { get: infer Name extends string } ? Name : never]: () => ValueOf<Table[P]>;
};
export type CommonDataWriters = {
  [P in keyof Table as Table[P] extends { set: infer Name extends string } ? Name : never]: (value: unknown) => void;
};
export type CommonDataMethods = CommonDataReaders & CommonDataWriters;
export type CommonDataProperties = { -readonly [P in keyof Table]: ValueOf<Table[P]> };

/** Called whenever an id changes, with a text such as "courseId被设置为" and the new value. */
export type ChangeLog = (text: string, value: unknown) => void;

const rows = Object.entries(commonDataTable as Record<string, CommonDataRow>);

const storeName = (property: string, row: CommonDataRow): string => row.name ?? property;

function readRow(store: CommonStore, property: string, row: CommonDataRow): unknown {
  const stored = store.getLocalData(storeName(property, row));
  return row.read ? row.read(stored) : stored;
}

function writeRow(store: CommonStore, property: string, row: CommonDataRow, value: unknown, log: ChangeLog): void {
  if (row.keepsWhenEmpty && !value) return;
  if (row.logged) log(`${property}被设置为`, value);
  store.setLocalData(storeName(property, row), value);
}

/** Returns the get and set methods of all properties. They do not use `this`, because pages pass them around. */
export function commonDataMethods(store: CommonStore, log: ChangeLog): CommonDataMethods {
  const methods: Record<string, unknown> = {};
  for (const [property, row] of rows) {
    if (row.get) methods[row.get] = () => readRow(store, property, row);
    if (row.set) methods[row.set] = (value: unknown) => writeRow(store, property, row, value, log);
  }
  return methods as CommonDataMethods;
}

/** Defines the read-write properties on the object. They use the object's get and set methods where these exist. */
export function defineCommonDataProperties(data: object, store: CommonStore, log: ChangeLog): void {
  const methods = data as Record<string, (value?: unknown) => unknown>;
  for (const [property, row] of rows) {
    Object.defineProperty(data, property, {
      enumerable: true,
      configurable: true,
      get: () => (row.get ? methods[row.get]() : readRow(store, property, row)),
      set: (value: unknown) => void (row.set ? methods[row.set](value) : writeRow(store, property, row, value, log)),
    });
  }
}
