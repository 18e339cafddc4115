import { PassThrough } from 'node:stream';
import type FormData from 'form-data';

/** A form as the body of a request, with the headers that belong to it. */
export async function multipart(form: FormData): Promise<{ headers: Record<string, string>; body: PassThrough }> {
  const length = await new Promise<number>((resolve, reject) => {
    form.getLength((error, bytes) => (error ? reject(error) : resolve(bytes)));
  });
  // The form is a stream of an older kind, which hands on no errors.
  const body = new PassThrough();
  form.on('error', (error) => body.destroy(error));
  form.pipe(body);
  return { headers: { ...form.getHeaders(), 'content-length': String(length) }, body };
}
