/*
 * Builds the upload address from the fields of a record and posts an archive to it as a form, with
 * a limited number of attempts. Errors of an attempt are logged here, and the caller learns of the
 * failure from the returned false.
 */
import FormData from 'form-data';
import { LCS_MARK_UPLOAD_SERVER } from '@/apis';
import { request } from '@/common/network/request/request';
import { SocketMarkPointLog as log } from '@/logger';
import type { Fields } from '../declare';
import { reasonOf } from '../log';
import { ZIP_NAME } from './qualityFile';

const TIMEOUT = 10_000;
const ATTEMPTS = 3;

const inQuery = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? encodeURIComponent(value) : '';

export const addressOf = (fields?: Fields): string =>
  fields
    ? `${LCS_MARK_UPLOAD_SERVER}?uid=${inQuery(fields.uid)}&liveRoomID=${inQuery(fields.liveRoomID)}`
    : LCS_MARK_UPLOAD_SERVER;

/** `pathInfo` lists the nodes above the room, each with a "/" before it. */
export function addressWithNodes(fields: Fields): string {
  const { pathInfo, liveRoomID } = fields;
  // For "/1/2" and room 70 this gives "1" and "2", and the address ends in nodesID=1,2,70.
  const above = typeof pathInfo === 'string' && pathInfo ? pathInfo.slice(1).split('/') : [];
  return `${addressOf(fields)}&nodesID=${[...above, liveRoomID].map(Number).join(',')}`;
}

/** Returns true for any reply in JSON. */
export async function doUploadZIPFile(url: string, archive: Buffer): Promise<boolean> {
  const form = new FormData();
  form.append('upload', archive, ZIP_NAME);
  const post = { method: 'POST', headers: form.getHeaders(), body: form.getBuffer(), timeout: TIMEOUT };
  for (let attempt = 1; attempt <= ATTEMPTS; attempt++) {
    try {
      // Parsing belongs to the attempt, so a reply that is not JSON counts as a failure and the
      // next attempt follows at once.
      await (await request(url, post)).json();
      return true;
    } catch (error) {
      log.error('doUploadZIPFile', attempt, reasonOf(error));
    }
  }
  return false;
}
