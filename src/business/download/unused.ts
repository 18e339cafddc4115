// Each class leaves its packages on the disk, some hundred megabytes. Those that no class needs any more are removed.
import { readdir, rm, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { discard } from '@/common/system/archive';
import { sourceTypeConfig } from '@/config/sourceType';
import { CoursewareLog as log } from '@/logger';
import { removal } from '@/shell/system/disk';
import { inTurn } from '@/utils/inTurn';
import { sourceManager } from './source-manager';
import { isExpired } from './sourceChecker';
import { forgetSkins } from './themeLookup';

/** Folders beside those of the rooms. What is in them belongs to kept lessons, or to the AI library of pages. */
const noRooms: readonly string[] = Object.values(sourceTypeConfig);

const pathsIn = async (folder: string): Promise<string[]> =>
  (await readdir(folder).catch(() => [])).map((name) => join(folder, name));

const changedAt = async (path: string): Promise<number> => (await stat(path)).mtimeMs;

/** Whoever uses a zip marks it. */
async function removeZip(zip: string): Promise<void> {
  // A download may need the zip just now, and has its turn before or after this.
  await inTurn(zip, async () => {
    if (isExpired(await changedAt(zip))) await rm(zip, removal);
  });
}

/** Each class unpacks its packages anew, which changes the room's folder or one of the folders in it. */
async function removeRoom(room: string): Promise<void> {
  const times = await Promise.all([room, ...(await pathsIn(room))].map(changedAt));
  if (!times.every(isExpired)) return;
  await discard(room);
  forgetSkins(basename(room));
}

/** Removes the course-ware that nobody has used for 60 days. */
export async function removeUnused(): Promise<void> {
  const attempt = (work: Promise<void>): Promise<void> =>
    work.catch((error: Error) => log.error('removeUnused', error.message));
  for (const type of await pathsIn(sourceManager.zipPath)) {
    for (const zip of await pathsIn(type)) await attempt(removeZip(zip));
  }
  for (const room of await pathsIn(sourceManager.lecturePath)) {
    if (!noRooms.includes(basename(room))) await attempt(removeRoom(room));
  }
}
