// The file operations that the main process runs for pages. Their results go to the page as they are.
import { mkdirSync } from 'node:fs';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { emptyFolder, remove } from '../entries';
import { type EntryKind, exists as kindAt } from '../fs2';
import { isBlank } from '../guard';
import { pagePath } from '../pagePaths';

export { listDir } from './listDir';

export interface DirOptions {
  /** Removes what is in the folder already. */
  empty?: boolean;
  /** Access mode of new folders. */
  mode?: number | string;
}

/** Makes sure that a folder exists, with its parents. */
export function dir(path: string, opt: DirOptions = {}): { result: true } | { result: false; err: unknown } {
  try {
    const folder = pagePath(path);
    mkdirSync(folder, { recursive: true, mode: opt.mode });
    if (opt.empty) emptyFolder(folder);
    return { result: true };
  } catch (err) {
    return { result: false, err };
  }
}

/** Tells what stands at a path. With a `type`, it tells whether that is of this kind. */
export async function exists(
  path: string,
  opt: { type?: string } = {},
): Promise<{ result: EntryKind | boolean } | { result: ''; path: string }> {
  if (!path || isBlank(path)) return { result: '', path };
  const kind = kindAt(pagePath(path));
  return { result: opt.type ? kind === opt.type : kind };
}

export interface DeleteFailure {
  result: false;
  path: string;
  err?: unknown;
}

/** Removes a file, or a folder with its content. When it fails, it throws a record for the page, not an error. */
export async function fileDelete(filePath: string, _opt?: unknown): Promise<{ result: true; path: string }> {
  const failure = (more: { err?: unknown } = {}): DeleteFailure => ({ result: false, path: filePath, ...more });
  // eslint-disable-next-line @typescript-eslint/only-throw-error -- pages get the record as it is
  if (!filePath) throw failure();
  try {
    await remove(pagePath(filePath));
  } catch (err) {
    // eslint-disable-next-line @typescript-eslint/only-throw-error
    throw failure({ err });
  }
  return { result: true, path: filePath };
}

export interface ReadResult {
  /** 0 when the content is there. */
  status: 0 | 1;
  message: string;
  content: string;
}

/** Reads a whole file as text. */
export async function fileReader(filePath: string, options: { encoding?: string } = {}): Promise<ReadResult> {
  if (isBlank(filePath)) return { status: 1, message: 'filePath not found', content: '' };
  const path = pagePath(filePath);
  const encoding = (options.encoding || 'utf8') as BufferEncoding;
  try {
    return { status: 0, message: '', content: await readFile(path, { encoding }) };
  } catch (error) {
    return { status: 1, message: (error as Error).message, content: '' };
  }
}

export interface WriteOptions {
  encoding?: BufferEncoding;
  mode?: number | string;
  /** "a" appends. */
  flag?: string;
}

/** Writes text or bytes, and makes the folders that are missing on the way. */
export async function fileWriter(
  path: string,
  content: string | Uint8Array,
  { encoding, mode, flag }: WriteOptions = {},
): Promise<{ result: boolean; message: string }> {
  if (typeof content !== 'string' && !ArrayBuffer.isView(content))
    throw new TypeError('content is no text and no bytes');
  try {
    const file = pagePath(path);
    const write = (): Promise<void> => writeFile(file, content, { encoding, mode, flag });
    await write().catch(async (error: NodeJS.ErrnoException) => {
      if (error.code !== 'ENOENT') throw error;
      await mkdir(dirname(file), { recursive: true });
      await write();
    });
    return { result: true, message: '' };
  } catch (error) {
    return { result: false, message: (error as Error).message };
  }
}
