// The lesson's data, the same in the main process and in pages. Pages bundle this folder, so it must not use Node.js.
export * from './accessors';
export * from './cachedStore';
export * from './commonStore';
export * from './defaultData';
export * from './table';
export type * from './types';
