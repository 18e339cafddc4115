import type { IncomingMessage } from 'node:http';
import { type Duplex, finished, pipeline, type Readable } from 'node:stream';
import { createBrotliDecompress, createGunzip, createInflate, createInflateRaw } from 'node:zlib';

const DEFLATE = 8;

/** Returns the first piece of a stream without taking it out, or nothing for an empty stream. */
function peek(stream: Readable): Promise<Buffer | undefined> {
  return new Promise((resolve, reject) => {
    const look = () => {
      const chunk = stream.read() as Buffer | null;
      if (!chunk) return;
      stop();
      stream.off('readable', look);
      stream.unshift(chunk);
      resolve(chunk);
    };
    const stop = finished(stream, { writable: false }, (error) => (error ? reject(error) : resolve(undefined)));
    stream.on('readable', look);
  });
}

/** Servers call two different formats "deflate". The first byte tells which one it is. */
async function inflaterFor(response: IncomingMessage): Promise<Duplex> {
  const first = await peek(response);
  if (!first) throw new Error('Error occurred while pipe to response');
  return (first[0] & 0x0f) === DEFLATE ? createInflate() : createInflateRaw();
}

function decoderFor(response: IncomingMessage): Duplex | Promise<Duplex> | undefined {
  switch (response.headers['content-encoding']?.trim().toLowerCase()) {
    case 'br':
      return createBrotliDecompress();
    case 'gzip':
    case 'x-gzip':
      return createGunzip();
    case 'deflate':
    case 'x-deflate':
      return inflaterFor(response);
    default:
      return undefined;
  }
}

/** Returns the decoded body of an answer. Destroying it closes the connection. */
export async function decodedBody(response: IncomingMessage, method: string): Promise<Readable> {
  const hasNone = method === 'HEAD' || response.statusCode === 204 || response.statusCode === 304;
  const decoder = hasNone ? undefined : await decoderFor(response);
  // Errors wait in the stream for its reader, who may come late or never.
  return decoder ? pipeline(response, decoder, () => {}).on('error', () => {}) : response.on('error', () => {});
}
