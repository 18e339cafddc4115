import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { lstat } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';
import { errorJson } from './errors';

export interface Md5Result {
  result: 1 | 0;
  md5: string;
  desc: string;
  origPath: string;
}

async function digestOf(path: string): Promise<string> {
  if ((await lstat(path)).isDirectory()) throw new Error(`${path} is a folder`);
  const hash = createHash('md5');
  await pipeline(createReadStream(path), hash);
  return hash.digest('hex');
}

export const Md5File = {
  /** Calls back once: (null, digest) or (error, null). @offered */
  fileMd5(path: string, callback: (error: unknown, md5: string | null) => void): void {
    void digestOf(path).then(
      (md5) => callback(null, md5),
      (error: unknown) => callback(error, null),
    );
  },

  /** Never fails: the record tells of the error. */
  async createMd5(path: string): Promise<Md5Result> {
    try {
      return { result: 1, md5: await digestOf(path), desc: '', origPath: path };
    } catch (error) {
      return { result: 0, md5: 'error', desc: errorJson(error), origPath: path };
    }
  },
};
