import { createReadStream } from 'node:fs';
import type { Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';

/** Large enough that the steps between chunks cost nothing beside the work on them. */
export const chunkSize = 1024 ** 2;

export interface Source {
  path: string;
  /** First and last byte; the whole file when absent. */
  start?: number;
  end?: number;
}

/** Reads a file through an unpacker, and hands on each chunk before it reads far ahead. */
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
    // The streams tell only that they were stopped.
    throw failure ?? error;
  }
}
