// Offered to modules that hook into the application's life. The client itself imports each of these files directly.
export * from '@/apis';
export * from '@/apis/offered/endpoints';
export * from '@/config/businessConfig';
export * from '@/config/commandLine';
export * from '@/config/coreConfig';
export * from '@/config/devMode';
export * from '@/config/downloadError';
export * from '@/config/helper';
export * from '@/config/moduleName';
export * from '@/config/offered/sourceType';
export * from '@/config/paths';
export * from '@/config/runtimeConfig';
export type * from '@/config/runtimeTypes';
export * from '@/config/schoolHosts';
export * from '@/config/sourceType';
export * from '@/config/system';
export * from '@/config/testEnvironment';
export * from '@/config/windowConfig';
