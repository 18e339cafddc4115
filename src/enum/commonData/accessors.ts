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

/** Told of each changed id: "courseId被设置为" and the value. */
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

/** The get and set methods of all properties. They need no `this`: pages hand them around. */
export function commonDataMethods(store: CommonStore, log: ChangeLog): CommonDataMethods {
  const methods: Record<string, unknown> = {};
  for (const [property, row] of rows) {
    if (row.get) methods[row.get] = () => readRow(store, property, row);
    if (row.set) methods[row.set] = (value: unknown) => writeRow(store, property, row, value, log);
  }
  return methods as CommonDataMethods;
}

/** Gives the object its read-write properties. They act through its methods, where it has them. */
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
