import type { Readable } from 'node:stream';

export class TooLarge extends Error {}

/** Returns all bytes of a stream. Closes the stream if there are more than the limit; 0 means no limit. */
export async function collect(stream: Readable, limit = 0): Promise<Buffer> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of stream as AsyncIterable<Buffer | string>) {
    const bytes = typeof chunk === 'string' ? Buffer.from(chunk) : chunk;
    size += bytes.length;
    if (limit > 0 && size > limit) throw new TooLarge(`more than ${limit} bytes`);
    chunks.push(bytes);
  }
  return Buffer.concat(chunks, size);
}
