import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { PassThrough, Readable } from 'node:stream';
import type FormData from 'form-data';

/** Forms are streams of an older kind. They pass on no errors, and do not end when their target ends. */
export function asReadable(stream: Readable): Readable {
  if (stream instanceof Readable) return stream;
  const form = stream as NodeJS.ReadableStream;
  const readable = new PassThrough();
  form.on('error', (error: Error) => readable.destroy(error));
  return form.pipe(readable);
}

/**
 * Adds a file with its present size: a recording or log that still grows would exceed the length that the request
 * announces. Returns the stream of the file, which the caller must end, or nothing for an empty file.
 */
export async function appendFile(form: FormData, name: string, path: string): Promise<Readable | undefined> {
  const facts = await stat(path);
  if (!facts.isFile()) throw new Error(`Not a file: ${path}`);
  const content = facts.size > 0 ? createReadStream(path, { end: facts.size - 1 }) : undefined;
  form.append(name, content ?? Buffer.alloc(0), { filename: basename(path), knownLength: facts.size });
  return content;
}

/** Returns a form as the body of a request, with the headers that belong to it. */
export async function multipart(form: FormData): Promise<{ headers: Record<string, string>; body: Readable }> {
  const length = await new Promise<number>((resolve, reject) => {
    form.getLength((error, bytes) => (error ? reject(error) : resolve(bytes)));
  });
  return { headers: { ...form.getHeaders(), 'content-length': String(length) }, body: asReadable(form) };
}
