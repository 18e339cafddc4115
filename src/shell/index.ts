export type * from './types';
export { host } from './host';
