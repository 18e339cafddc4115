// Replaces damaged segments in the playlist of a lesson. At a missing or damaged segment, a browser would end the video
// or show everything after it at the wrong time.
import { finished, FIRST_BYTE, isSegment, PACKET, replaceDamaged, tracksIn } from '@/utils/segments';
import { sleep } from '@/utils/timer';
import { openFile } from './openFile';

/** The table of a segment's tracks lies in one of its first packets. */
const START = 10 * PACKET;
/** How many segments are checked at the same time. */
const AT_ONCE = 8;
/** How much of a segment is in memory at once. Its size is a multiple of a packet's. */
const PIECE = 5000 * PACKET;
/** A segment is checked up to here. They usually have a few megabytes. */
const LONGEST = 100 * PIECE;
/** How long the whole check may take, because the pupil waits for it. Segments not checked by then count as whole. */
const LOOK_MS = 1500;
/** How long the check of the segments' inner parts may take. A whole lesson has hundreds of megabytes. */
const MIDDLE_MS = 500;

/**
 * Checks the size of a file and both its ends. This finds half files, files of zeros, and files with other content.
 * Returns the number of the segment's tracks, or nothing if it is damaged.
 */
async function tracksOfWhole(path: string): Promise<number | undefined> {
  const file = await openFile(path).catch(() => undefined);
  if (!file) return undefined;
  try {
    const { size } = await file.stat();
    if (size === 0 || size % PACKET !== 0) return undefined;
    const start = Buffer.alloc(Math.min(START, size));
    const last = Buffer.alloc(1);
    await file.read(start, 0, start.length, 0);
    await file.read(last, 0, 1, size - PACKET);
    return start[0] === FIRST_BYTE && last[0] === FIRST_BYTE ? tracksIn(start) : undefined;
  } catch {
    return undefined;
  } finally {
    await file.close();
  }
}

/** Checks the beginning of every packet. A failing disk damages blocks anywhere, and a packet begins in each block. */
async function hasWholePackets(path: string): Promise<boolean> {
  const file = await openFile(path).catch(() => undefined);
  if (!file) return false;
  const piece = Buffer.alloc(PIECE);
  try {
    for (let from = 0; from < LONGEST; from += PIECE) {
      const { bytesRead } = await file.read(piece, 0, PIECE, from);
      for (let at = 0; at < bytesRead; at += PACKET) if (piece[at] !== FIRST_BYTE) return false;
      if (bytesRead < PIECE) return from + bytesRead > 0;
    }
    return true;
  } catch {
    return false;
  } finally {
    await file.close();
  }
}

/**
 * Returns the first segments of a lesson if they have fewer tracks than most. Recorders that start before the microphone
 * make such segments. The browser would play only the tracks of the first segment, and fail where another one begins.
 */
function incompleteStart(paths: readonly string[], tracks: ReadonlyMap<string, number>): string[] {
  const counts = [...tracks.values()].sort((one, other) => one - other);
  const usual = counts[Math.floor(counts.length / 2)];
  const firstComplete = paths.findIndex((path) => tracks.get(path)! >= usual);
  return paths.slice(0, Math.max(0, firstComplete));
}

async function damagedAmong(paths: readonly string[]): Promise<Set<string>> {
  const damaged = new Set<string>();
  const tracks = new Map<string, number>();
  async function look(isWhole: (path: string) => Promise<boolean>, ms: number): Promise<void> {
    const end = performance.now() + ms;
    const waiting = paths.values();
    const lookAtNext = async (): Promise<void> => {
      for (const path of waiting) {
        if (performance.now() > end) return;
        if (!damaged.has(path) && !(await isWhole(path))) damaged.add(path);
      }
    };
    await Promise.all(Array.from({ length: AT_ONCE }, lookAtNext));
  }
  async function hasWholeEnds(path: string): Promise<boolean> {
    const count = await tracksOfWhole(path);
    if (count !== undefined) tracks.set(path, count);
    return count !== undefined;
  }
  // The ends come first: they are read quickly, and most damage shows there.
  const looking = look(hasWholeEnds, LOOK_MS).then(() => look(hasWholePackets, MIDDLE_MS));
  await Promise.race([looking, sleep(LOOK_MS)]);
  return new Set([...damaged, ...incompleteStart(paths, tracks)]);
}

/**
 * Returns a playlist that a browser can play. Each damaged segment is replaced by a whole one, so that the rest of the
 * lesson keeps its time. If no segment is whole, the damaged ones stay.
 */
export async function playableList(playlist: string): Promise<string> {
  const lines = finished(playlist);
  const damaged = await damagedAmong(lines.filter(isSegment));
  return [...replaceDamaged(lines, damaged), ''].join('\n');
}
