import { mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

/** For the pupil's eyes only: the files hold a phone number and tokens of lessons. */
const mode = 0o600;

/** Writes a file whole: whoever reads it, after a crash too, finds the old content or the new one. */
export function replaceFile(path: string, content: string | Buffer): void {
  const fresh = `${path}.${process.pid}.new`;
  try {
    try {
      writeFileSync(fresh, content, { mode });
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
      mkdirSync(dirname(path), { recursive: true });
      writeFileSync(fresh, content, { mode });
    }
    renameSync(fresh, path);
  } catch (error) {
    rmSync(fresh, { force: true });
    throw error;
  }
}
