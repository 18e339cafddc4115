import { host } from '@/shell';

/** Whether the client runs from the source tree and not from an installation. */
export const isDev = !host.app.packaged;
