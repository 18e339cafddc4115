import type { Readable } from 'node:stream';

export class TooLarge extends Error {}

/** No service sends more. Without a limit, a body without an end would fill the memory. */
export const MOST_BYTES = 100 * 1024 ** 2;
/** Parsing more would hold up the whole client for seconds. */
export const MOST_JSON_BYTES = 10 * 1024 ** 2;

/** Returns the text of a body. Drops the mark with which some servers begin it, as no JSON may begin with that. */
export const textOf = (body: Uint8Array): string => new TextDecoder().decode(body);

/** Returns all bytes of a stream. Closes the stream if there are more than the limit. */
export async function collect(stream: Readable, limit = MOST_BYTES): Promise<Buffer> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of stream as AsyncIterable<Buffer | string>) {
    const bytes = typeof chunk === 'string' ? Buffer.from(chunk) : chunk;
    size += bytes.length;
    if (size > limit) throw new TooLarge(`more than ${limit} bytes`);
    chunks.push(bytes);
  }
  return Buffer.concat(chunks, size);
}
