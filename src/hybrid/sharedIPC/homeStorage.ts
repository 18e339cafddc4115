/** The storage of the home window's pages, which follows from the online page to the offline one and back. */
export const HomeStorageChannel = {
  /** Synchronous, before the page's first script: answers the changes that it is to begin with, {key, val}, or null. */
  TAKE: 'homeStorage/take',
  /** All entries, {key, val}, after these changes. */
  BEGUN: 'homeStorage/begun',
} as const;
