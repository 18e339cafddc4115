import { PassThrough, Readable } from 'node:stream';
import type FormData from 'form-data';

/** Forms are streams of an older kind, which hand on no errors and do not end with their target. */
export function asReadable(stream: Readable): Readable {
  if (stream instanceof Readable) return stream;
  const form = stream as NodeJS.ReadableStream;
  const readable = new PassThrough();
  form.on('error', (error: Error) => readable.destroy(error));
  return form.pipe(readable);
}

/** A form as the body of a request, with the headers that belong to it. */
export async function multipart(form: FormData): Promise<{ headers: Record<string, string>; body: Readable }> {
  const length = await new Promise<number>((resolve, reject) => {
    form.getLength((error, bytes) => (error ? reject(error) : resolve(bytes)));
  });
  return { headers: { ...form.getHeaders(), 'content-length': String(length) }, body: asReadable(form) };
}
