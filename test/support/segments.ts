// Segments as recorders make them that start before the microphone or before the picture.
import { PACKET } from '@/utils/segments';

/** The numbers of the packets in the school's segments. */
const packets = { table: 0x1000, picture: 0x100, sound: 0x101 };

const numberAt = (bytes: Buffer, index: number): number => bytes.readUInt16BE(index) & 0x1fff;
const lengthAt = (bytes: Buffer, index: number): number => bytes.readUInt16BE(index) & 0xfff;

/** The browser ignores a table without the right check sum. */
function checkSum(bytes: Buffer): Buffer {
  let sum = 0xffffffff;
  for (const byte of bytes) {
    sum ^= byte << 24;
    for (let bit = 0; bit < 8; bit++) sum = sum < 0 ? (sum << 1) ^ 0x04c11db7 : sum << 1;
  }
  const written = Buffer.alloc(4);
  written.writeInt32BE(sum | 0);
  return written;
}

/** Returns the packet with the table of tracks, without this track. */
function tableWithout(packet: Buffer, track: number): Buffer {
  const table = packet.subarray(5);
  const first = 12 + lengthAt(table, 10);
  const entries: Buffer[] = [];
  for (let at = first; at < lengthAt(table, 1) - 1; at += 5 + lengthAt(table, at + 3)) {
    if (numberAt(table, at + 1) !== track) entries.push(table.subarray(at, at + 5 + lengthAt(table, at + 3)));
  }
  const shorter = Buffer.concat([table.subarray(0, first), ...entries]);
  shorter.writeUInt16BE(0xb000 | (shorter.length + 1), 1);
  // The clock lies in the packets of a track that is there.
  shorter.writeUInt16BE(0xe000 | numberAt(entries[0], 1), 8);
  const content = Buffer.concat([packet.subarray(0, 5), shorter, checkSum(shorter)]);
  return Buffer.concat([content, Buffer.alloc(PACKET - content.length, 0xff)]);
}

export function without(track: 'sound' | 'picture', segment: Buffer): Buffer {
  const left: Buffer[] = [];
  for (let at = 0; at < segment.length; at += PACKET) {
    const packet = segment.subarray(at, at + PACKET);
    const number = numberAt(packet, 1);
    if (number === packets.table) left.push(tableWithout(packet, packets[track]));
    else if (number !== packets[track]) left.push(packet);
  }
  return Buffer.concat(left);
}
