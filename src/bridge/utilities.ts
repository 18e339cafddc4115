// Offered to modules that hook into the application's life. The client itself imports each of these files directly.
export * from '@/utils/constants';
export * from '@/utils/date';
export * from '@/utils/decorators';
export * from '@/utils/des';
export * from '@/utils/errors';
export * from '@/utils/events';
export * from '@/utils/kinds';
export * from '@/utils/md5File';
export * from '@/utils/moduleCache';
export * from '@/utils/network';
export * from '@/utils/pending';
export * from '@/utils/platform';
export * from '@/utils/print';
export * from '@/utils/offered/seriesTask';
export * from '@/utils/timer';
export * from '@/utils/url';
export * from '@/utils/urlMarks';
