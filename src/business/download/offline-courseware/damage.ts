// Replaces damaged segments in the playlist of a lesson. At a missing or damaged segment, a browser would end the video
// or show everything after it at the wrong time.
import { open, readFile } from 'node:fs/promises';
import { sleep } from '@/utils/timer';
import { isTsLine } from './playlist';

/** A segment consists of packets of this size. Each packet begins with the same byte. */
const PACKET = 188;
const FIRST_BYTE = 0x47;
/** How many segments are checked at the same time. */
const AT_ONCE = 8;
/** How long the whole check may take, because the pupil waits for it. Segments not checked by then count as whole. */
const LOOK_MS = 1500;
/** How long the check of the segments' inner parts may take. A whole lesson has hundreds of megabytes. */
const MIDDLE_MS = 500;

const BREAK = '#EXT-X-DISCONTINUITY';
/**
 * Tells our players to skip the segment. With the standard mark for a gap, the browser would end the lesson too early.
 */
const DAMAGED = '#DAMAGED';
const END = '#EXT-X-ENDLIST';

/** Checks the size of a file and both its ends. This finds half files, files of zeros, and files with other content. */
async function hasWholeEnds(path: string): Promise<boolean> {
  const file = await open(path).catch(() => undefined);
  if (!file) return false;
  try {
    const { size } = await file.stat();
    if (size === 0 || size % PACKET !== 0) return false;
    const ends = Buffer.alloc(2);
    await file.read(ends, 0, 1, 0);
    await file.read(ends, 1, 1, size - PACKET);
    return ends.every((byte) => byte === FIRST_BYTE);
  } catch {
    return false;
  } finally {
    await file.close();
  }
}

/** Checks the beginning of every packet. A failing disk damages blocks anywhere, and a packet begins in each block. */
async function hasWholePackets(path: string): Promise<boolean> {
  const content = await readFile(path).catch(() => Buffer.alloc(0));
  for (let at = 0; at < content.length; at += PACKET) if (content[at] !== FIRST_BYTE) return false;
  return content.length > 0;
}

async function damagedAmong(paths: readonly string[]): Promise<Set<string>> {
  const damaged = new Set<string>();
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
  // The ends come first: they are read quickly, and most damage shows there.
  const looking = look(hasWholeEnds, LOOK_MS).then(() => look(hasWholePackets, MIDDLE_MS));
  await Promise.race([looking, sleep(LOOK_MS)]);
  return new Set(damaged);
}

/**
 * Returns a playlist that a browser can play. Each damaged segment is replaced by a whole one, so that the rest of the
 * lesson keeps its time. If no segment is whole, the damaged ones stay. A missing end mark is added.
 */
export async function playableList(playlist: string): Promise<string> {
  const lines = playlist.trimEnd().split(/\r?\n/);
  const segments = lines.filter(isTsLine);
  const damaged = await damagedAmong(segments);
  let substitute = segments.find((path) => !damaged.has(path));
  let [isBroken, wasDamaged] = [false, false];
  const mended = lines.flatMap((line) => {
    if (line === BREAK) isBroken = true;
    if (!substitute || !isTsLine(line)) return line;
    const isDamaged = damaged.has(line);
    if (!isDamaged) substitute = line;
    // Two marks for a break in a row would make the playlist invalid.
    const marks = [...(!isBroken && (isDamaged || wasDamaged) ? [BREAK] : []), ...(isDamaged ? [DAMAGED] : [])];
    [isBroken, wasDamaged] = [false, isDamaged];
    return [...marks, substitute];
  });
  return [...mended, ...(lines.includes(END) ? [] : [END]), ''].join('\n');
}
