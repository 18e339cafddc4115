// How players get along with a lesson whose segments are not all in order. The main process mends the playlists of kept
// lessons with it, and pages those of streams.

const BREAK = '#EXT-X-DISCONTINUITY';
const END = '#EXT-X-ENDLIST';
/**
 * Tells our players to skip the segment. With the standard mark for a gap, the browser would end the lesson too early.
 */
export const DAMAGED = '#DAMAGED';

/** A segment consists of packets of this size. Each packet begins with the same byte. */
export const PACKET = 188;
export const FIRST_BYTE = 0x47;

/** The numbers by which a segment's table of tracks names pictures and sound. All others stand for texts and marks. */
const PICTURES = [0x01, 0x02, 0x10, 0x1b, 0x24];
const SOUND = [0x03, 0x04, 0x0f, 0x11, 0x81];

const TABLE = 0x02;
const HAS_TABLE_OR_BEGINS = 0x40;
const HAS_FIELDS = 0x20;

export const isSegment = (line: string): boolean => line !== '' && !line.startsWith('#');

/**
 * Returns the lines of a finished lesson's playlist as browsers need them. Recorders that crash never write the end mark,
 * and the browser then shows only the last seconds of the lesson. Others write too short a length for their segments, or
 * blanks into their tags, and the browser refuses the lesson.
 */
export function finished(playlist: string): string[] {
  const lines = playlist
    .trim()
    .split('\n')
    .map((line) => line.trim().replace(/^(#EXT[^:]+:)\s+/, '$1'));
  const lengths = lines.map((line) => parseFloat(/^#EXT(?:INF|-X-TARGETDURATION):(.*)/.exec(line)?.[1] ?? '') || 0);
  const longest = Math.ceil(Math.max(...lengths));
  const right = lines.map((line) => line.replace(/(?<=^#EXT-X-TARGETDURATION:).*/, String(longest)));
  return [...right.filter((line) => line !== END), END];
}

/** Returns the numbers of a segment's tracks with pictures or sound, as far as its first packets tell them. */
function kindsIn(start: Uint8Array): number[] {
  for (let at = 0; at + PACKET <= start.length; at += PACKET) {
    const packet = start.subarray(at, at + PACKET);
    if (packet[0] !== FIRST_BYTE || !(packet[1] & HAS_TABLE_OR_BEGINS)) continue;
    const content = 4 + (packet[3] & HAS_FIELDS ? packet[4] + 1 : 0);
    const table = packet.subarray(content + 1 + packet[content]);
    if (table[0] !== TABLE) continue;
    const lengthAt = (index: number): number => ((table[index] & 0x0f) << 8) | table[index + 1];
    // The table ends with a check sum of four bytes.
    const end = Math.min(3 + lengthAt(1) - 4, table.length);
    const kinds: number[] = [];
    for (let entry = 12 + lengthAt(10); entry < end; entry += 5 + lengthAt(entry + 3)) {
      if ([...PICTURES, ...SOUND].includes(table[entry])) kinds.push(table[entry]);
    }
    return kinds;
  }
  return [];
}

/** Returns how many tracks with pictures or sound a segment has, which its first packets tell. 0 if they do not. */
export const tracksIn = (start: Uint8Array): number => kindsIn(start).length;

export const hasPictures = (start: Uint8Array): boolean => kindsIn(start).some((kind) => PICTURES.includes(kind));

/**
 * Replaces each damaged segment by a whole one, and marks it, so that the rest of the lesson keeps its time. If no
 * segment is whole, the damaged ones stay.
 */
export function replaceDamaged(lines: readonly string[], damaged: ReadonlySet<string>): string[] {
  let substitute = lines.find((line) => isSegment(line) && !damaged.has(line));
  let [isBroken, wasDamaged] = [false, false];
  return lines.flatMap((line) => {
    if (line === BREAK) isBroken = true;
    if (!substitute || !isSegment(line)) return line;
    const isDamaged = damaged.has(line);
    if (!isDamaged) substitute = line;
    // Two marks for a break in a row would make the playlist invalid.
    const marks = [...(!isBroken && (isDamaged || wasDamaged) ? [BREAK] : []), ...(isDamaged ? [DAMAGED] : [])];
    [isBroken, wasDamaged] = [false, isDamaged];
    return [...marks, substitute];
  });
}
