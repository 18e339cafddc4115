/** Between pages and the persistent store, which lies in the main process. */
export const StoreChannel = {
  /** Synchronous: keys, answered with their values. */
  READ: 'localData/read',
  /** Key and value; answered true once the value is kept. */
  WRITE: 'localData/write',
  /** Key; answered true once it is gone. */
  REMOVE: 'localData/remove',
  /** To pages: the key of a value that somebody else has changed. */
  CHANGED: 'localData/changed',
} as const;
