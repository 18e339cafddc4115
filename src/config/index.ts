export * from './commandLine';
export * from './devMode';
export * from './paths';
export * from './runtimeConfig';
export type * from './runtimeTypes';
