import { createWriteStream, lstatSync, rmSync, statSync } from 'node:fs';
import { rm, stat } from 'node:fs/promises';
import type { IncomingMessage, OutgoingHttpHeaders } from 'node:http';
import type { Readable } from 'node:stream';
import { finished } from 'node:stream/promises';
import { removal, takeName } from '@/shell/system/disk';

const SUFFIX = '.partial';
/**
 * How many bytes may wait for the disk. With less, a fast line would pause during each write. With more, too much would
 * be read at once, and the calls of pages would have to wait.
 */
const WRITE_BUFFER = 256 * 1024;

const beingWritten = new Set<string>();

/**
 * Removes what others have prepared in the file's place: a link through which the download would overwrite one of the
 * pupil's own files, or a pipe. A partial file that a killed client has left behind is overwritten.
 */
function clear(path: string): void {
  const found = lstatSync(path, { throwIfNoEntry: false });
  if (!found || found.isDirectory() || (found.isFile() && found.nlink === 1)) return;
  // Nothing is lost in a device.
  if (statSync(path, { throwIfNoEntry: false })?.isCharacterDevice()) return;
  rmSync(path);
}

/**
 * Returns the header value that identifies this state of the file, so that the rest can be asked for later. There is
 * none for an encoded body, because its bytes are not those of the file.
 */
function versionOf({ headers }: IncomingMessage): string | undefined {
  if (headers['content-encoding']) return undefined;
  return headers.etag?.startsWith('"') ? headers.etag : headers['last-modified'];
}

/** A file while it is being fetched. */
export class PartialFile {
  private path?: string;
  private version?: string;

  /** True as soon as a write has begun, even if it has failed. */
  get isBegun(): boolean {
    return this.path !== undefined;
  }

  /** Returns how many bytes are already there, and the headers that ask only for the rest. */
  async kept(): Promise<{ bytes: number; headers: OutgoingHttpHeaders }> {
    const bytes = this.path && this.version ? (await stat(this.path)).size : 0;
    return { bytes, headers: bytes ? { range: `bytes=${bytes}-`, 'if-range': this.version } : {} };
  }

  /** Writes a body next to the final place of the file. Adds the rest to the earlier part, or begins the file anew. */
  async write(beside: string, response: IncomingMessage, body: Readable, signal: AbortSignal): Promise<void> {
    const isRest = response.statusCode !== 200;
    if (!isRest) this.version = versionOf(response);
    this.path ??= claim(beside);
    if (!isRest) clear(this.path);
    const file = createWriteStream(this.path, { flags: isRest ? 'a' : 'w', highWaterMark: WRITE_BUFFER, flush: true });
    let breakage: Error | undefined;
    // If the connection breaks, the bytes that have arrived are still written.
    finished(body, { signal }).catch((error: Error) => {
      breakage = error;
      body.unpipe(file);
      file.end();
    });
    await finished(body.pipe(file));
    if (breakage) throw breakage;
  }

  async finish(path: string): Promise<void> {
    await takeName(this.path!, path);
    beingWritten.delete(this.path!);
  }

  async discard(): Promise<void> {
    const { path } = this;
    if (path) await rm(path, removal).finally(() => beingWritten.delete(path));
  }
}

/**
 * Returns a free name for a partial file. It is the same in every run, so the leftovers of a killed client are
 * overwritten. Only if the same file is transferred twice at the same time do the names differ.
 */
function claim(beside: string): string {
  let path = beside + SUFFIX;
  for (let number = 2; beingWritten.has(path); number++) path = `${beside}.${number}${SUFFIX}`;
  beingWritten.add(path);
  return path;
}
