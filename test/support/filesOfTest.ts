// Files on the disk for unit tests: each test begins with an empty folder, which is deleted after it.
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach } from 'vitest';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'files-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

/** A path in the folder; without names the folder itself. */
export const at = (...names: string[]): string => join(folder, ...names);
export const text = (...names: string[]): string => readFileSync(at(...names), 'utf8');

/** Files by their paths; every folder on the way is made. */
export function write(files: Record<string, string>): void {
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(join(at(name), '..'), { recursive: true });
    writeFileSync(at(name), content);
  }
}
