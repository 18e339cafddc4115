// A file of its own, because its tables are large: it is loaded only when the first module is served.
import { extname } from 'node:path';
import { lookup } from 'mime-types';

/** Returns the standard media type for a file's name, or "" if there is none. */
export function typeOf(name: string): string {
  const extension = extname(name);
  return (extension && lookup(extension)) || '';
}
