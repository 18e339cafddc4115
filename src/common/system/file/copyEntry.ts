import { type CopySyncOptions, cpSync, existsSync } from 'node:fs';
import { cp } from 'node:fs/promises';

export interface CopyChoice {
  /** What is at the target already is replaced; otherwise it is an error. Folders keep their other files. */
  overwrite?: boolean;
}

const options: CopySyncOptions = { recursive: true, force: true, verbatimSymlinks: true };

function check(to: string, { overwrite }: CopyChoice): void {
  if (!overwrite && existsSync(to)) {
    throw Object.assign(new Error(`EEXIST: file already exists, copy '${to}'`), { code: 'EEXIST' });
  }
}

/** Copies a file, or a folder with its content. */
export function copyEntrySync(from: string, to: string, choice: CopyChoice = {}): void {
  check(to, choice);
  cpSync(from, to, options);
}

export async function copyEntry(from: string, to: string, choice: CopyChoice = {}): Promise<void> {
  check(to, choice);
  await cp(from, to, options);
}
