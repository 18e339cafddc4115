import { mkdir, realpath, writeFile } from 'node:fs/promises';
import { dirname, extname, resolve } from 'node:path';
import { notesFolder } from '@/common/system/file-manager/folders';
import { pagePath } from '@/common/system/file/pagePaths';
import { isInside } from '@/shell/system/isInside';

/** Returns the path of the picture that a page names. Throws unless it lies among the pupil's pictures. */
function pictureFile(given: unknown): string {
  const path = resolve(pagePath(given));
  if (isInside(notesFolder(), path) && /^\.(jpe?g|png)$/i.test(extname(path))) return path;
  throw new Error(`no picture of the pupil's: ${path}`);
}

export async function savePicture(bytes: unknown, path: unknown): Promise<void> {
  if (!(bytes instanceof Uint8Array)) throw new TypeError('no picture');
  const file = pictureFile(path);
  // The folder lies on the pupil's desktop, where the pupil may have deleted it.
  await mkdir(dirname(file), { recursive: true });
  await writeFile(file, bytes);
}

/** Returns the path of an existing picture. Throws if a link leads out of the folder. */
export async function presentPicture(given: unknown): Promise<string> {
  const path = pictureFile(given);
  const [folder, file] = await Promise.all([realpath(notesFolder()), realpath(path)]);
  if (isInside(folder, file)) return path;
  throw new Error(`no picture of the pupil's: ${file}`);
}
