// Downloads a file. All downloads of the client come here, except those of module packages.
import { existsSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { basename, join, parse } from 'node:path';
import { Readable } from 'node:stream';
import { decodedBody } from '@/common/network/transport/decode';
import { isBlank } from '@/common/system/file/guard';
import { DownloadLog } from '@/logger';
import { diskName, shortName } from '@/shell/system/disk';
import { decodeName } from '@/utils/decodeName';
import { isPlainName } from '@/utils/preload';
import { asTransferError, TransferError } from './errors';
import { open } from './open';
import { PartialFile } from './PartialFile';
import { Meter, type TransferProgress } from './progress';

export interface TransferOptions {
  /** A plain name without folders. Without it, the server or the address names the file. */
  fileName?: string;
  /** If false, an existing file of that name stays, and the new file gets a number. */
  override?: boolean;
  /** How many milliseconds the server may be silent, before or during its response. By default there is no limit. */
  timeout?: number;
  /** Sends the login cookie, but only to the school's hosts. */
  withLogin?: boolean;
  /**
   * The file becomes neither a page nor a program, so it may also come over plain http, where anybody in the pupil's
   * network could replace it.
   */
  isHarmless?: boolean;
  /** Stops the transfer. */
  signal?: AbortSignal;
  /** Treats an empty file as a failure. */
  needsContent?: boolean;
  /**
   * Called when the connection has broken or the server has been silent for too long. `hasBegun` tells whether a part
   * of the file had arrived. If this returns true, the transfer continues there, or from the beginning if the server
   * cannot send the rest.
   */
  mayResume?: (hasBegun: boolean) => boolean | Promise<boolean>;
  /** Called when the response has begun. */
  onStart?: () => void;
  onProgress?: (progress: TransferProgress) => void;
  /** The shortest time in milliseconds between two calls of `onProgress`. The last byte is always reported. */
  progressThrottle?: number;
}

export interface Transferred {
  fileName: string;
  filePath: string;
  /** The three sizes are always equal, because a file exists only if it is whole. */
  totalSize: number;
  onDiskSize: number;
  downloadedSize: number;
}

/** Returns the path, or "name (1).ext" and so on if the file exists already. */
function freePath(path: string): string {
  const { dir, name, ext } = parse(path);
  let free = path;
  for (let number = 1; existsSync(free); number++) free = join(dir, `${name} (${number})${ext}`);
  return free;
}

/** Returns a name from a header, for which Node.js takes one letter for each byte. */
const fromBytes = (bytes: string): string => decodeName(Buffer.from(bytes, 'latin1'));

/** Returns a name in which "%E8" stands for a byte. */
const unescaped = (name: string): string =>
  fromBytes(name.replace(/%([\da-f]{2})/gi, (_, code: string) => String.fromCharCode(parseInt(code, 16))));

function nameInHeader(disposition: string): string {
  const encoded = /filename\*\s*=\s*(?:utf-8|gb\w+)'[^']*'([^;]+)/i.exec(disposition);
  if (encoded) return unescaped(encoded[1].trim());
  const [, quoted, bare = ''] = /filename\s*=\s*(?:"([^"]*)"|([^;]+))/i.exec(disposition) ?? [];
  return fromBytes(quoted ?? bare.trim());
}

/** Returns the server's name for the file, or else the name in the address. Neither can name a folder. */
function nameFromAnswer(url: URL, disposition = ''): string {
  const names = [nameInHeader(disposition), unescaped(url.pathname)].map((name) => name.split(/[/\\]/).at(-1)!);
  const given = names.filter((name) => !/^[. ]*$/.test(name));
  return given.map((name) => shortName(diskName(name))).find(isPlainName) ?? 'download';
}

async function fetchInto(
  address: string,
  folder: string,
  options: TransferOptions,
  partial: PartialFile,
  signal: AbortSignal,
  heard: () => void,
): Promise<Transferred> {
  const { fileName, override = true, onStart, onProgress, progressThrottle = 0 } = options;
  if (isBlank(folder)) throw new TransferError('file', 'No folder is given');
  if (fileName && !isPlainName(fileName)) throw new TransferError('file', `No plain file name: ${fileName}`);
  signal.throwIfAborted();
  await mkdir(folder, { recursive: true });
  const kept = await partial.kept();
  const { response, url } = await open(address, options, signal, kept.headers);
  heard();
  const { headers, statusCode } = response;
  // With status 416 nothing is left to fetch: the connection had broken after the last byte.
  const body = statusCode === 416 ? Readable.from([]) : await decodedBody(response, 'GET');
  const before = statusCode === 200 ? 0 : kept.bytes;
  const coming = (body === response && Number(headers['content-length'])) || 0;
  const meter = new Meter(coming && before + coming, progressThrottle, before);
  const path = join(folder, fileName || nameFromAnswer(url, headers['content-disposition']));
  try {
    onStart?.();
    const written = partial.write(path, response, body, signal);
    body.on('data', ({ length }: Buffer) => {
      heard();
      const progress = meter.add(length);
      if (progress && !signal.aborted) onProgress?.(progress);
    });
    await written;
  } finally {
    body.destroy();
  }
  signal.throwIfAborted();
  const size = meter.downloaded;
  if (size === 0 && options.needsContent) throw new TransferError('network', 'The answer was empty');
  const filePath = override ? path : freePath(path);
  await partial.finish(filePath);
  return { fileName: basename(filePath), filePath, totalSize: size, onDiskSize: size, downloadedSize: size };
}

/** Runs one attempt until it ends, is stopped, or has not called `heard` for too long. */
async function watched<Result>(
  { timeout, signal }: TransferOptions,
  attempt: (signal: AbortSignal, heard: () => void) => Promise<Result>,
): Promise<Result | TransferError> {
  const end = new AbortController();
  const stop = () => end.abort(new TransferError('stopped', 'The download was stopped'));
  const giveUp = () => end.abort(new TransferError('timeout', `No data for ${timeout} ms`));
  const watchdog = timeout ? setTimeout(giveUp, timeout) : undefined;
  if (signal?.aborted) stop();
  signal?.addEventListener('abort', stop);
  try {
    return await attempt(end.signal, () => watchdog?.refresh());
  } catch (error) {
    return asTransferError(end.signal.aborted ? end.signal.reason : error);
  } finally {
    clearTimeout(watchdog);
    signal?.removeEventListener('abort', stop);
  }
}

/**
 * Downloads one file into a folder, which is created if it is missing. The file gets its name only when it is whole.
 * Every failure is a `TransferError`. After a failure nothing of the new file is left, and an older file of that name
 * is unchanged.
 */
export async function transfer(address: string, folder: string, options: TransferOptions = {}): Promise<Transferred> {
  const partial = new PartialFile();
  for (;;) {
    const outcome = await watched(options, (signal, heard) =>
      fetchInto(address, folder, options, partial, signal, heard),
    );
    if (!(outcome instanceof TransferError)) return outcome;
    const isInterrupted = outcome.fault === 'network' || outcome.fault === 'timeout';
    if (isInterrupted && (await options.mayResume?.(partial.isBegun))) continue;
    await partial.discard().catch((error: unknown) => DownloadLog.error('a partial file stays', error));
    throw outcome;
  }
}
