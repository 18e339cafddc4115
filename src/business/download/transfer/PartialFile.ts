import { createWriteStream } from 'node:fs';
import { rm, stat } from 'node:fs/promises';
import type { IncomingMessage, OutgoingHttpHeaders } from 'node:http';
import type { Readable } from 'node:stream';
import { finished } from 'node:stream/promises';
import { removal, takeName } from '@/shell/system/disk';

const SUFFIX = '.partial';
/**
 * What may wait for the disk. With less, a fast line would stand still during each write. With more, all of it would be
 * read in one go, and the calls of pages would wait meanwhile.
 */
const WRITE_BUFFER = 256 * 1024;

const beingWritten = new Set<string>();

/** What tells the server which state of the file we have a part of. An encoded body is not the file's own bytes. */
function versionOf({ headers }: IncomingMessage): string | undefined {
  if (headers['content-encoding']) return undefined;
  return headers.etag?.startsWith('"') ? headers.etag : headers['last-modified'];
}

/** A file while it is being fetched. */
export class PartialFile {
  private path?: string;
  private version?: string;

  /** Once something has been written, or tried. */
  get isBegun(): boolean {
    return this.path !== undefined;
  }

  /** The bytes that need not come again, and the headers that say so. */
  async kept(): Promise<{ bytes: number; headers: OutgoingHttpHeaders }> {
    const bytes = this.path && this.version ? (await stat(this.path)).size : 0;
    return { bytes, headers: bytes ? { range: `bytes=${bytes}-`, 'if-range': this.version } : {} };
  }

  /** Adds the rest of a file, or begins it anew, beside the place where it will lie. */
  async write(beside: string, response: IncomingMessage, body: Readable, signal: AbortSignal): Promise<void> {
    const isRest = response.statusCode === 206;
    if (!isRest) this.version = versionOf(response);
    this.path ??= claim(beside);
    const file = createWriteStream(this.path, { flags: isRest ? 'a' : 'w', highWaterMark: WRITE_BUFFER, flush: true });
    let breakage: Error | undefined;
    // What has come before a break still goes to the disk.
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
 * The name is the same from run to run, so what a killed client left is written over; only two transfers of one file at
 * the same time get different ones.
 */
function claim(beside: string): string {
  let path = beside + SUFFIX;
  for (let number = 2; beingWritten.has(path); number++) path = `${beside}.${number}${SUFFIX}`;
  beingWritten.add(path);
  return path;
}
