import { host } from '@/shell';

/** A run from the source tree, as against an installed client. */
export const isDev = !host.app.packaged;
