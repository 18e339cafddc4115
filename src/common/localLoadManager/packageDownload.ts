import { createWriteStream } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';
import type { Readable } from 'node:stream';
import { addressOfCode } from '@/config/schoolHosts';
import { removal, takeName } from '@/shell/system/disk';
import { MAX_RETRY_COUNTER } from '@/utils/constants';
import { print } from '@/utils/print';
import { type DownloadMessage, isPlainName, writeList } from '@/utils/preload';
import { exchange } from '../network/transport/exchange';
import { MOST_REDIRECTS, redirectOf } from '../network/transport/redirect';
import { unpack } from '../system/archive';
import { copyEntry } from '../system/file/entries';

/** No package is nearly as large as this. The limit keeps an endless download from filling the disk. */
const MOST_BYTES = 1024 ** 3;

/** A connection that is silent for so long has broken, for example while the computer slept. */
const SILENCE_MS = 60_000;

/** Passes bytes on, and throws when there are more than `most`. */
const upTo = (most: number) =>
  async function* (source: Readable): AsyncGenerator<Buffer> {
    let size = 0;
    for await (const chunk of source as AsyncIterable<Buffer>) {
      size += chunk.length;
      if (size > most) throw new Error(`a package of more than ${most} bytes`);
      yield chunk;
    }
  };

export async function _createTempDir(path: string): Promise<true> {
  try {
    if (await mkdir(path, { recursive: true })) print('_createTempDir 文件夹创建成功, 目录: ', path);
    return true;
  } catch (error) {
    print('_createTempDir 文件夹创建失败, 目录: ', path, ', 错误详情:', error);
    throw error;
  }
}

async function _rename(sourcePath: string, targetPath: string): Promise<void> {
  try {
    await takeName(sourcePath, targetPath);
    print('修改文件名成功, 源路径: ', sourcePath, targetPath);
  } catch (error) {
    print('修改文件名失败, 源路径: ', sourcePath, targetPath, error);
    throw error;
  }
}

/** Copies a folder into another one. Files that are only in the other one stay. @offered */
export async function _merge(from: string, to: string): Promise<true> {
  try {
    await copyEntry(from, to, { overwrite: true });
    print('合并文件夹成功, 源路径: ', from, to);
    return true;
  } catch (error) {
    print('合并文件夹失败, 源路径: ', from, to, error);
    throw error;
  }
}

/** Fetches front-end module packages and unpacks them, in the download process. */
export class PackageDownload {
  /** Never set back, so that a school that is out of reach is not asked again and again. */
  private connectionRetries = 0;
  private unpackRetries = 0;
  private readonly running = new Map<string, Promise<void>>();

  constructor(
    private readonly headers: Readonly<Record<string, string>> = {},
    private readonly mostBytes = MOST_BYTES,
  ) {}

  /** Brings a version to the disk. Does not begin again if this version is still on its way. */
  run(message: DownloadMessage): Promise<void> {
    const { filename, hash } = message.params;
    const version = `${filename}/${hash}`;
    const work = this.running.get(version) ?? this.bring(message).finally(() => this.running.delete(version));
    this.running.set(version, work);
    return work;
  }

  /** A version gets its final place only when it is complete. A failure changes nothing else. */
  private async bring({ params: { tarURL, dest, filename, hash } }: DownloadMessage): Promise<void> {
    if (![filename, hash].every(isPlainName)) throw new Error(`no names of a module: ${filename}, ${hash}`);
    // The search for modules skips folders with "temp" in their names.
    const fresh = `${filename}.temp-${hash}`;
    const folder = `${dest}/${fresh}`;
    try {
      await this.httpsRequest(tarURL, dest, fresh);
      await this._uncompress(`${folder}.tar`, folder);
      await writeList(`${folder}/${filename}`);
      await _createTempDir(`${dest}/${filename}`);
      // Only a damaged version is downloaded again.
      await rm(`${dest}/${filename}/${hash}`, removal);
      await _rename(`${folder}/${filename}`, `${dest}/${filename}/${hash}`);
      await takeName(`${folder}.tar`, `${dest}/${filename}.tar`);
    } finally {
      await rm(folder, removal);
      await rm(`${folder}.tar`, removal);
    }
  }

  /** Downloads a package to `dest`/`filename`.tar. */
  private async httpsRequest(url: string, dest: string, filename: string): Promise<void> {
    await _createTempDir(dest);
    const response = await this.follow(url);
    await pipeline(response, upTo(this.mostBytes), createWriteStream(`${dest}/${filename}.tar`));
  }

  private async follow(address: string): ReturnType<typeof exchange> {
    for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects++) {
      const url = addressOfCode(address);
      const response = await this.connect(url);
      if (response.statusCode === 200) return response;
      response.destroy();
      const next = redirectOf(response, url);
      if (!next) throw new Error(`status ${response.statusCode} for ${address}`);
      address = next;
    }
    throw new Error(`too many redirects, the last one to ${address}`);
  }

  private async connect(url: URL): ReturnType<typeof exchange> {
    try {
      return await exchange({ url, method: 'GET', headers: this.headers, timeout: SILENCE_MS });
    } catch (error) {
      if (this.connectionRetries >= MAX_RETRY_COUNTER) throw error;
      this.connectionRetries++;
      return this.connect(url);
    }
  }

  private async _uncompress(path: string, target: string): Promise<void> {
    try {
      await unpack(path, target, { kind: 'tar' });
      print('文件解压成功, 解压路径: ', path, target);
    } catch (error) {
      print('文件解压失败, 解压路径: ', path, target, error);
      if (this.unpackRetries++ < MAX_RETRY_COUNTER) return this._uncompress(path, target);
      this.unpackRetries = 0;
      throw error;
    }
  }
}
