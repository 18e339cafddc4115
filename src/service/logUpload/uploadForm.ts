import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { PassThrough, type Readable } from 'node:stream';
import FormData from 'form-data';

/** What the upload needs of the HTTP client, which start-up hands over. */
export interface UploadClient {
  /** Resolves for every HTTP status, rejects when there is no answer. */
  _request(
    url: string,
    options: { method: 'POST'; headers: Record<string, string>; body: Readable },
  ): Promise<{ status: number; data: Buffer | string }>;
}

export interface UploadFields {
  /** The kind of client, sent under two names. */
  appOs: string;
  logId: string;
  uid: string | number;
}

/** The upload service reads the parts in this order. */
export async function uploadForm(archive: string, { appOs, logId, uid }: UploadFields) {
  const { size } = await stat(archive);
  const form = new FormData();
  form.append('upload', createReadStream(archive), {
    filename: basename(archive),
    contentType: 'application/zip',
    knownLength: size,
  });
  form.append('source', appOs);
  form.append('type', appOs);
  form.append('logId', logId);
  form.append('uid', String(uid));
  const headers: Record<string, string> = { ...form.getHeaders(), 'content-length': String(form.getLengthSync()) };
  // The form is a stream of an older kind, which hands on no errors.
  const body = new PassThrough();
  form.on('error', (error) => body.destroy(error));
  form.pipe(body);
  return { headers, body };
}
