// This is a file of its own because its tables are large: it is loaded with the first local page.
import { contentType, lookup } from 'mime-types';

const UNKNOWN = 'application/octet-stream';

/** Returns the content type for a file. */
export const mediaTypeOf = (path: string): string => contentType(lookup(path) || UNKNOWN) || UNKNOWN;
