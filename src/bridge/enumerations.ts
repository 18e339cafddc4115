// Offered to modules that hook into the application's life. The client itself imports each of these files directly.
export * from '@/enum/baseContainer';
export * from '@/enum/common';
export * from '@/enum/container';
export * from '@/enum/courseware';
export * from '@/enum/crash';
export * from '@/enum/file';
export * from '@/enum/globalEvents';
export * from '@/enum/ipc';
export * from '@/enum/lecture';
export * from '@/enum/log';
export * from '@/enum/logger';
export * from '@/enum/net';
export * from '@/enum/paths';
export * from '@/enum/responseCode';
export * from '@/enum/roomType';
export * from '@/enum/signal';
export * from '@/enum/storeKeys';
