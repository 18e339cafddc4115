/*
 * Reads a whole file as text and turns a failed read into a record with status 1 and the error's
 * message, so the caller checks `status` instead of catching.
 */
import { readFile } from 'node:fs/promises';
import { isBlank } from '../guard';
import { pagePath } from '../pagePath';

export interface ReadResult {
  /** 0 when the content is there. */
  status: 0 | 1;
  message: string;
  content: string;
}

/** A whole file as text. */
export async function fileReader(filePath: string, options: { encoding?: string } = {}): Promise<ReadResult> {
  if (isBlank(filePath)) return { status: 1, message: 'filePath not found', content: '' };
  const path = pagePath(filePath);
  // An empty encoding falls back to utf8 too.
  const encoding = (options.encoding || 'utf8') as BufferEncoding;
  try {
    return { status: 0, message: '', content: await readFile(path, { encoding }) };
  } catch (error) {
    return { status: 1, message: (error as Error).message, content: '' };
  }
}
