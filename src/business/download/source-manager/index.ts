export { isCocos } from './sourceHandle';
export { SourceManager, sourceManager } from './SourceManager';
export type * from './types';
