import { mkdirSync } from 'node:fs';
import { dirname } from 'node:path';
import { checkClaim } from '@/shell/app/claim';
import { type WriteOptions, writeWholeSync } from '@/utils/writeWhole';

/** Only the pupil's own account may read these files, because they hold a phone number and tokens of lessons. */
export const OWN = { mode: 0o600 };

/** Writes one of the client's own files, and creates its folder if that is missing. */
export function replaceFile(
  path: string,
  content: string | Uint8Array,
  options?: Pick<WriteOptions, 'isFlushed'>,
): void {
  checkClaim();
  const write = (): void => writeWholeSync(path, content, { ...OWN, ...options });
  try {
    write();
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
    mkdirSync(dirname(path), { recursive: true });
    write();
  }
}
