import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { basename } from 'node:path';
import type { Readable } from 'node:stream';
import FormData from 'form-data';
import { multipart } from '@/common/network/transport/multipart';

/** The part of the HTTP client that the upload needs. */
export interface UploadClient {
  /** Resolves for every HTTP status, and rejects if there is no answer. */
  _request(
    url: string,
    options: { method: 'POST'; headers: Record<string, string>; body: Readable },
  ): Promise<{ status: number; data: Buffer }>;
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
  return multipart(form);
}
