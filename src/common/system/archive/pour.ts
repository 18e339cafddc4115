import { createReadStream } from 'node:fs';
import type { Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';

/** Large enough that the steps between chunks take no time worth mentioning. */
export const chunkSize = 1024 ** 2;

export interface Source {
  path: string;
  /** The first and the last byte to read. If absent, the whole file is read. */
  start?: number;
  end?: number;
}

/** Reads a file through an unpacker. Each chunk is handed on before much more is read. */
export async function pour(source: Source, unpacker: Transform | null, take: (chunk: Buffer) => void): Promise<void> {
  const { path, ...range } = source;
  const packed = createReadStream(path, { ...range, highWaterMark: chunkSize });
  let failure: unknown;
  const write = async (chunks: AsyncIterable<Buffer>): Promise<void> => {
    for await (const chunk of chunks) {
      try {
        take(chunk);
      } catch (error) {
        failure = error;
        throw error;
      }
    }
  };
  try {
    await (unpacker ? pipeline(packed, unpacker, write) : pipeline(packed, write));
  } catch (error) {
    // The streams only report that they were stopped, not why.
    throw failure ?? error;
  }
}
