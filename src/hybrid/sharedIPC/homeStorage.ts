/** The storage of the home window's pages, which follows from the online page to the offline one and back. */
export const HomeStorageChannel = {
  /** Synchronous, before the page's first script: answers the changes that it is to begin with, {key, val}, or null. */
  TAKE: 'homeStorage/take',
  /** Synchronous: the same of the entries that the client keeps itself. */
  KEPT: 'homeStorage/kept',
  /** All entries of the offline page, {key, val}, after these changes. */
  BEGUN: 'homeStorage/begun',
} as const;
