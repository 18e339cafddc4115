/** A value of the page's address, decoded once; null where the key is absent. */
export const getUrlParam = (name: string): string | null => new URLSearchParams(location.search).get(name);
