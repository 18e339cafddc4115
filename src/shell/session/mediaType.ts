// Apart from the other files, to be loaded with the first local page: its tables are large.
import { contentType, lookup } from 'mime-types';

const UNKNOWN = 'application/octet-stream';

/** What an answer says of a file. */
export const mediaTypeOf = (path: string): string => contentType(lookup(path) || UNKNOWN) || UNKNOWN;
