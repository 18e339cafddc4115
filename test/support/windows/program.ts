// The Node.js that runs the Windows client under Wine.
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

/** Returns where the roads' own copy lies in the Windows that belongs to this folder. */
export const programIn = (folder: string): string => join(folder, 'drive_c/node.exe');

/**
 * Wine 8 offers this function, but cannot do all that it promises, and Node.js would end at once. Under a wrong name
 * Node.js does not find it, and reserves its memory as on older versions of Windows.
 */
export async function fitForWine(file: string): Promise<void> {
  const program = await readFile(file);
  const at = program.indexOf('\0VirtualAlloc2\0');
  if (at < 0) return;
  program.write('v', at + 1);
  await writeFile(file, program);
}
