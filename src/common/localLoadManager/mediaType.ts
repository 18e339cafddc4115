// Apart from the other files, to be loaded with the first module that is served: its tables are large.
import { extname } from 'node:path';
import { lookup } from 'mime-types';

/** Standard media type of a file by its name; "" for a name that has none. */
export function typeOf(name: string): string {
  const extension = extname(name);
  return (extension && lookup(extension)) || '';
}
