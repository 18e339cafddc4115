import { closeSync, fstatSync, openSync, readSync } from 'node:fs';
import { crc32, createInflateRaw, inflateRawSync } from 'node:zlib';
import { type Entry, fromRandomAccessReaderPromise, RandomAccessReader, type ZipFile } from 'yauzl';
import type { Job } from './jobs';
import { zipNames } from './names';
import { type Outlet, writeAll } from './outlet';
import { chunkSize, pour } from './pour';

/** Smaller files are read and written in one step each, because streams would take longer than the work itself. */
const small = chunkSize;

const linkOrDevice = (entry: Entry): boolean => {
  const isFromUnix = entry.versionMadeBy >> 8 === 3;
  const type = (entry.externalFileAttributes >>> 28) & 0xf;
  return isFromUnix && ![0, 4, 8].includes(type);
};

/** All archives of this thread use it, since they are unpacked one after the other. */
const window = Buffer.allocUnsafe(2 * chunkSize);

/** Reads a file through the window, since the entries of an archive follow one another. */
class WindowReader extends RandomAccessReader {
  private start = 0;
  private length = 0;

  constructor(private readonly file: number) {
    super();
  }

  /** Returns up to 2 MB of the file, or less at its end. The bytes are valid until the next call. */
  view(position: number, length: number): Buffer {
    if (position < this.start || position + length > this.start + this.length) {
      this.length = readSync(this.file, window, 0, window.length, position);
      this.start = position;
    }
    const from = position - this.start;
    return window.subarray(from, Math.min(from + length, this.length));
  }

  override read(
    buffer: Buffer,
    offset: number,
    length: number,
    position: number,
    callback: (error: Error | null) => void,
  ): void {
    let error: Error | null = null;
    try {
      const content = this.view(position, length);
      if (content.length < length) throw new Error('The archive is cut off');
      content.copy(buffer, offset);
    } catch (reason) {
      error = reason as Error;
    }
    callback(error);
  }

  override _readStreamForRange(): never {
    throw new Error('Contents are read without the library');
  }
}

function checkContent(entry: Entry, size: number, sum: number): void {
  if (size !== entry.uncompressedSize || sum !== entry.crc32) {
    throw new Error(`The archive is damaged: ${entry.fileName}`);
  }
}

async function unpackLarge(path: string, entry: Entry, start: number, outlet: Outlet): Promise<void> {
  const file = outlet.open(entry.fileName);
  let [size, sum] = [0, 0];
  try {
    const source = { path, start, end: start + entry.compressedSize - 1 };
    await pour(source, entry.compressionMethod === 0 ? null : createInflateRaw({ chunkSize }), (chunk) => {
      size += chunk.length;
      // The entry is larger than it claims, and only the claimed size was admitted.
      if (size > entry.uncompressedSize) checkContent(entry, size, sum);
      sum = crc32(chunk, sum);
      writeAll(file, chunk);
    });
    checkContent(entry, size, sum);
  } finally {
    outlet.close(file);
  }
}

function unpackSmall(reader: WindowReader, entry: Entry, start: number, outlet: Outlet): void {
  const packed = reader.view(start, entry.compressedSize);
  const size = Math.max(entry.uncompressedSize, 1);
  const isStored = entry.compressionMethod === 0;
  const content = isStored ? packed : inflateRawSync(packed, { maxOutputLength: size, chunkSize: Math.max(size, 64) });
  checkContent(entry, content.length, crc32(content));
  outlet.addFile(entry.fileName, content);
}

/** macOS adds a folder of this name to its archives. Nothing but its own Finder needs it. */
const FROM_FINDER = '__MACOSX/';

/** Returns the entries that are to be unpacked. Throws if one of them may not be. */
async function entriesOf(zip: ZipFile, outlet: Outlet): Promise<Entry[]> {
  const entries: Entry[] = [];
  for await (const entry of zip.eachEntry()) {
    outlet.admit(entry.uncompressedSize);
    entries.push(entry);
  }
  for (const [index, name] of zipNames(entries).entries()) entries[index].fileName = name;
  const wanted = entries.filter(({ fileName }) => !fileName.startsWith(FROM_FINDER));
  for (const entry of wanted) {
    if (linkOrDevice(entry)) throw new Error(`The archive holds a link: ${entry.fileName}`);
    if (!entry.canDecodeFileData()) throw new Error(`The archive is packed in an unknown way: ${entry.fileName}`);
  }
  return wanted;
}

const END_RECORD = 'PK\x05\x06';
const END_RECORD_SIZE = 22;

/**
 * Returns where the archive in a file ends. Some programs and servers put zeros or a line end behind it. The library
 * would refuse these, and anything else there means that the archive is damaged.
 */
function endOf(reader: WindowReader, fileSize: number): number {
  const start = Math.max(0, fileSize - window.length);
  const rest = reader.view(start, window.length);
  const record = rest.lastIndexOf(END_RECORD, undefined, 'latin1');
  if (record < 0 || record + END_RECORD_SIZE > rest.length) return fileSize;
  const end = record + END_RECORD_SIZE + rest.readUInt16LE(record + END_RECORD_SIZE - 2);
  return /^[\0\r\n]+$/.test(rest.toString('latin1', end)) ? start + end : fileSize;
}

/** The work that each file takes in addition to its content, expressed in bytes of content. */
const fileCost = 50_000;
const costOf = (entry: Entry): number => entry.compressedSize + fileCost;

export async function unzip({ archive, part }: Job & { do: 'unpack' }, outlet: Outlet): Promise<void> {
  const file = openSync(archive, 'r');
  try {
    const reader = new WindowReader(file);
    const options = { autoClose: false, decodeStrings: false };
    const zip = await fromRandomAccessReaderPromise(reader, endOf(reader, fstatSync(file).size), options);
    const entries = await entriesOf(zip, outlet);
    const whole = entries.reduce((sum, entry) => sum + costOf(entry), 0);
    let before = 0;
    for (const entry of entries) {
      const isMine = Math.floor((before / whole) * part.of) === part.index;
      before += costOf(entry);
      if (!isMine) continue;
      if (entry.fileName.endsWith('/')) {
        outlet.addFolder(entry.fileName);
        continue;
      }
      const { fileDataStart } = await zip.readLocalFileHeaderPromise(entry, { minimal: true });
      const isSmall = entry.uncompressedSize <= small && entry.compressedSize <= small;
      if (isSmall) unpackSmall(reader, entry, fileDataStart, outlet);
      else await unpackLarge(archive, entry, fileDataStart, outlet);
    }
  } finally {
    closeSync(file);
  }
}
