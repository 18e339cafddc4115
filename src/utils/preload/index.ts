export * from './folder';
export type * from './types';
