import { browserHost } from './host';
import type { Host } from './types';

export type * from './types';
export const host: Host = browserHost;
