// Page code sees the client's own modules through this folder alone.
export type { PageMessenger } from '@/shell';
