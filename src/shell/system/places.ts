import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { Place } from '../inBrowser/folderPicker';

/** A network drive whose server is gone would delay the answer by a minute. */
const LONGEST_LOOK_MS = 2000;

const LETTERS = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'];

async function lettered(): Promise<Place[]> {
  const there = new Set<string>();
  const looks = LETTERS.map((letter) =>
    stat(`${letter}:\\`).then(
      () => there.add(letter),
      () => {},
    ),
  );
  await Promise.race([Promise.all(looks), pause(LONGEST_LOOK_MS, undefined, { ref: false })]);
  return LETTERS.filter((letter) => there.has(letter)).map((letter) => ({
    name: `${letter}:`,
    path: `${letter}:\\`,
    isDrive: true,
  }));
}

/** Returns the folders in which desktops mount the sticks and discs that a person plugs in. */
function mountFolders(): string[] {
  if (process.platform === 'darwin') return ['/Volumes'];
  const { USER = '' } = process.env;
  return USER ? [`/media/${USER}`, `/run/media/${USER}`] : [];
}

/** Returns the drives in these folders. Each folder inside them is one. */
export async function mountedIn(parents: string[]): Promise<Place[]> {
  const found = parents.map(async (parent) => {
    const names = await readdir(parent).catch(() => []);
    return names
      .filter((name) => !name.startsWith('.'))
      .map((name) => ({ name, path: join(parent, name), isDrive: true }));
  });
  return (await Promise.all(found)).flat();
}

export const drives = (): Promise<Place[]> => (process.platform === 'win32' ? lettered() : mountedIn(mountFolders()));
