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

/** Takes logs, pictures and recordings; a form without a file is refused. */
export const uploads: readonly Route[] = paths.map((path) => ({
  method: 'POST',
  path,
  answer(request) {
    const file = formParts(request).find(({ filename }) => filename);
    if (!file) return { body: { errNo: 1, errMsg: 'no file', data: null } };
    const url = `https://${hosts.static}/uploads/${encodeURIComponent(file.filename ?? '')}`;
    return { body: { errNo: 0, errMsg: '', data: { url, size: file.content.length } } };
  },
}));
