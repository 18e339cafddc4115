// Every file that the client downloads comes this way.
import { createWriteStream } from 'node:fs';
import { mkdir, rename, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { decodedBody } from '@/common/network/transport/decode';
import { isBlank } from '@/common/system/file/guard';
import { isPlainName } from '@/utils/preload';
import { asTransferError, TransferError } from './errors';
import { freePath, nameFromAnswer, withPartialName } from './names';
import { open } from './open';
import { Meter, type TransferProgress } from './progress';

export interface TransferOptions {
  /** One plain name. Without it the answer or the address names the file. */
  fileName?: string;
  /** False keeps a file of that name and numbers the new one. */
  override?: boolean;
  /** Milliseconds in which nothing arrives, before the answer or within its body. Without it, for ever. */
  timeout?: number;
  /** Sends the login cookie, to the school's hosts alone. */
  withLogin?: boolean;
  /** Stops the transfer. */
  signal?: AbortSignal;
  /** The answer has begun. */
  onStart?: () => void;
  onProgress?: (progress: TransferProgress) => void;
  /** Least milliseconds between two calls of `onProgress`; the last byte is always told. */
  progressThrottle?: number;
}

export interface Transferred {
  fileName: string;
  filePath: string;
  /** The three sizes are one: there is no file unless it is whole. */
  totalSize: number;
  onDiskSize: number;
  downloadedSize: number;
}

/** What may wait for the disk. With less, a fast line would stand still during each write. */
const WRITE_BUFFER = 1024 ** 2;

async function write(body: Readable, partial: string, signal: AbortSignal, count: (bytes: number) => void) {
  const file = createWriteStream(partial, { highWaterMark: WRITE_BUFFER });
  const closed = new Promise<void>((done) => file.once('close', done));
  const written = pipeline(body, file, { signal });
  body.on('data', (chunk: Buffer) => count(chunk.length));
  // A file that is still being opened would appear after its removal.
  await written.finally(() => closed);
}

async function fetchInto(
  address: string,
  folder: string,
  { fileName, override = true, withLogin = false, onStart, onProgress, progressThrottle = 0 }: TransferOptions,
  signal: AbortSignal,
  heard: () => void,
): Promise<Transferred> {
  if (isBlank(folder)) throw new TransferError('file', 'No folder is given');
  if (fileName && !isPlainName(fileName)) throw new TransferError('file', `No plain file name: ${fileName}`);
  signal.throwIfAborted();
  await mkdir(folder, { recursive: true });
  const { response, url } = await open(address, withLogin, signal);
  heard();
  const { headers } = response;
  const body = await decodedBody(response, 'GET');
  const meter = new Meter((body === response && Number(headers['content-length'])) || 0, progressThrottle);
  const path = join(folder, fileName || nameFromAnswer(url, headers['content-disposition']));
  return withPartialName(path, async (partial) => {
    try {
      onStart?.();
      await write(body, partial, signal, (bytes) => {
        heard();
        const progress = meter.add(bytes);
        if (progress && !signal.aborted) onProgress?.(progress);
      });
      signal.throwIfAborted();
      const filePath = override ? path : freePath(path);
      await rename(partial, filePath);
      const size = meter.downloaded;
      return { fileName: basename(filePath), filePath, totalSize: size, onDiskSize: size, downloadedSize: size };
    } catch (error) {
      body.destroy();
      await rm(partial, { force: true });
      throw error;
    }
  });
}

/**
 * Downloads one file into a folder, which is made when missing. The file gets its name only when it is whole. Every
 * failure is a `TransferError`; by then nothing is left of the attempt, and an older file of that name is as it was.
 */
export async function transfer(address: string, folder: string, options: TransferOptions = {}): Promise<Transferred> {
  const { timeout, signal } = options;
  const end = new AbortController();
  const stop = () => end.abort(new TransferError('stopped', 'The download was stopped'));
  const giveUp = () => end.abort(new TransferError('timeout', `No data for ${timeout} ms`));
  const watchdog = timeout ? setTimeout(giveUp, timeout) : undefined;
  if (signal?.aborted) stop();
  signal?.addEventListener('abort', stop);
  try {
    return await fetchInto(address, folder, options, end.signal, () => watchdog?.refresh());
  } catch (error) {
    throw asTransferError(end.signal.aborted ? end.signal.reason : error);
  } finally {
    clearTimeout(watchdog);
    signal?.removeEventListener('abort', stop);
  }
}
