import type { Host } from './types';

export const host = {} as Host;
