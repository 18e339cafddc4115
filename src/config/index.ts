// One place to import the configuration from. The started client's own record is apart, in `studentAppConfig`, and so
// are the values of lesson records, in `records`.
export * from '@/apis';
export * from './businessConfig';
export * from './commandLine';
export * from './coreConfig';
export * from './devMode';
export * from './downloadError';
export * from './helper';
export * from './moduleName';
export * from './paths';
export * from './runtimeConfig';
export type * from './runtimeTypes';
export * from './schoolHosts';
export * from './sourceType';
export * from './system';
export * from './testEnvironment';
export * from './windowConfig';
