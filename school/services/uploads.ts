/*
 * Answers uploaded files with an address on the static host, and serves pictures back from there.
 * All upload paths share one handler, which puts pictures into a map in memory under the path of
 * that address. The GET route looks up the request's path in the same map, so other files get an
 * address too, but asking for it gives 404.
 */
import { extname } from 'node:path';
import { contentType } from 'mime-types';
import { hosts } from '../names';
import { formParts } from './form';
import type { Route } from './route';

const paths = [
  '/uploader/v1/upload',
  '/dusk-lantern/v2/scs',
  '/icourse/openoraltest/uploadfile',
  '/stuinclass/na/interact/uploadpic',
  '/elearning/student/upload',
];

const BASE = '/uploads/';

/** Only the latest pictures are kept, since nothing else is requested again. */
const pictures = new Map<string, Buffer>();
const KEPT_PICTURES = 100;

function keep(name: string, content: Buffer): void {
  pictures.set(BASE + encodeURIComponent(name), content);
  // A map lists its keys in the order of insertion, so the first is the oldest: the 101st name
  // pushes out the first. Uploading a name again replaces the content but keeps its old place.
  if (pictures.size > KEPT_PICTURES) pictures.delete(pictures.keys().next().value!);
}

export const isUpload = (url?: string): boolean => url?.startsWith(`https://${hosts.static}${BASE}`) === true;

/** Takes logs, pictures and recordings; a form without a file is refused. */
export const uploads: readonly Route[] = [
  ...paths.map((path): Route => ({
    method: 'POST',
    path,
    answer(request) {
      const file = formParts(request).find(({ filename }) => filename);
      if (!file?.filename) return { body: { errNo: 1, errMsg: 'no file', data: null } };
      if (/\.(jpe?g|png)$/i.test(file.filename)) keep(file.filename, file.content);
      const url = `https://${hosts.static}${BASE}${encodeURIComponent(file.filename)}`;
      return { body: { errNo: 0, errMsg: '', data: { url, size: file.content.length } } };
    },
  })),
  {
    host: hosts.static,
    method: 'GET',
    path: new RegExp(`^${BASE}`),
    answer({ path }) {
      const body = pictures.get(path);
      return body ? { body, headers: { 'content-type': contentType(extname(path)) || '' } } : { status: 404 };
    },
  },
];
