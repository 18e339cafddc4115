import { createWriteStream } from 'node:fs';
import { cp, mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';
import type { PassThrough } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { ZipFile } from 'yazl';
import { redact } from '@/logger';

/** Packs the content of a folder; the entries' names begin inside it. */
export async function packFolder(folder: string, archive: string): Promise<void> {
  const zip = new ZipFile();
  const output = zip.outputStream as PassThrough;
  zip.once('error', (error: Error) => output.destroy(error));
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  for (const entry of entries) {
    const path = join(entry.parentPath, entry.name);
    const name = relative(folder, path).split(sep).join('/');
    if (entry.isDirectory()) zip.addEmptyDirectory(name);
    else if (entry.isFile()) zip.addFile(path, name);
  }
  zip.end();
  await pipeline(output, createWriteStream(archive));
}

/** Copies files and folders, and goes on when one of them fails. Answers the errors. */
export async function copyEntries(names: readonly string[], from: string, to: string): Promise<unknown[]> {
  await mkdir(to, { recursive: true });
  const results = await Promise.allSettled(
    names.map((name) => cp(join(from, name), join(to, name), { recursive: true, force: true })),
  );
  return results.filter((result) => result.status === 'rejected').map(({ reason }) => reason as unknown);
}

/** A copy of the persistent store without the pupil's phone number, cookies and the tokens of lessons. */
export async function copyStore(from: string, to: string): Promise<void> {
  const text = await readFile(from, 'utf8');
  let content: unknown = text;
  try {
    content = JSON.parse(text);
  } catch {
    // A damaged file is what the receiver wants to see: it goes as masked text.
  }
  await writeFile(to, typeof content === 'string' ? redact(content) : JSON.stringify(redact(content), null, 1));
}
