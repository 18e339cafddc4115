import { cp, mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { redact } from '@/logger';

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
