// The lesson's data, the same in the main process and in pages. Free of Node: pages bundle it.
export * from './accessors';
export * from './cachedStore';
export * from './commonStore';
export * from './defaultData';
export * from './table';
export type * from './types';
