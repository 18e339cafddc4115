// A browser ends a video at a segment that is missing or damaged, or shows all that follows at the wrong time.
import { open, readFile } from 'node:fs/promises';
import { sleep } from '@/utils/timer';
import { isTsLine } from './playlist';

/** A segment is a row of packets of this size, each beginning with the same byte. */
const PACKET = 188;
const FIRST_BYTE = 0x47;
/** Looked at side by side, and for how long: a pupil waits for it. What is not seen by then counts as whole. */
const AT_ONCE = 8;
const LOOK_MS = 1500;
/** Of that, for what lies between the ends. A whole lesson is hundreds of megabytes. */
const MIDDLE_MS = 500;

const BREAK = '#EXT-X-DISCONTINUITY';
/** For our players, which pass over the segment. The usual mark of a gap makes the browser end the lesson too early. */
const DAMAGED = '#DAMAGED';
const END = '#EXT-X-ENDLIST';

/** By its size and its two ends: half a file and one of zeros or of something else differ there. */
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

/** A disk that fails spoils blocks anywhere in a file, and each block holds the beginning of a packet. */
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
  // Most damage shows at the ends, which are quickly read.
  const looking = look(hasWholeEnds, LOOK_MS).then(() => look(hasWholePackets, MIDDLE_MS));
  await Promise.race([looking, sleep(LOOK_MS)]);
  return new Set(damaged);
}

/**
 * A lesson's playlist with the end that it may lack, and with a whole segment in the place of each damaged one, so that
 * every second of the lesson stays where it was. Without a whole segment the damaged ones stay.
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
    // A second mark of this kind would make the playlist invalid.
    const marks = [...(!isBroken && (isDamaged || wasDamaged) ? [BREAK] : []), ...(isDamaged ? [DAMAGED] : [])];
    [isBroken, wasDamaged] = [false, isDamaged];
    return [...marks, substitute];
  });
  return [...mended, ...(lines.includes(END) ? [] : [END]), ''].join('\n');
}
