import { WriteStream } from 'node:fs';
import { rm } from 'node:fs/promises';
import { Readable, type Writable } from 'node:stream';
import { finished, pipeline } from 'node:stream/promises';
import { removal } from '@/shell/system/disk';
import { messageOf } from '@/utils/errors';
import { collect, MOST_BYTES, MOST_JSON_BYTES, textOf, TooLarge } from '../transport/collect';
import { BlobImpl } from './blob';
import { type DigestOptions, DigestTransform, type Progress, ProgressCallbackTransform } from './transforms';
import type { Headers, HeaderValue } from './headers';

export type ResponseBody = Readable | string | Uint8Array | BlobImpl | null | undefined;

export interface ResponseConfig {
  requestURL: string;
  statusCode: number;
  headers: Headers;
  /** The largest body that can be read, in bytes; 0 means the usual limits. Downloads have none. */
  size: number;
}

/** Returns the content of a body that is not a stream. */
function bytesOf(body: Exclude<ResponseBody, Readable>): Buffer {
  if (typeof body === 'string') return Buffer.from(body);
  if (body instanceof BlobImpl) return body.content;
  return body instanceof Uint8Array ? Buffer.from(body.buffer, body.byteOffset, body.byteLength) : Buffer.alloc(0);
}

/**
 * Prepares to remove what a failed download leaves. The file stays if it was never opened, or if the download was added
 * to earlier content.
 */
function partOf(file: WriteStream): { remove(): Promise<void> } {
  let isOwn = !file.pending;
  file.once('open', () => (isOwn = true));
  return {
    async remove() {
      if (!file.closed) await finished(file.destroy()).catch(() => {});
      const { flags } = file as WriteStream & { flags?: string };
      if (isOwn && flags?.startsWith('w')) await rm(file.path, removal);
    },
  };
}

/**
 * An answer with any status. Its body can be read once. The client itself only calls `json`. @offered: the other
 * operations.
 */
export class ResponseImpl {
  disturbed = false;

  constructor(
    private readonly body: ResponseBody,
    private readonly config: ResponseConfig,
  ) {}

  get ok(): boolean {
    return this.statusCode >= 200 && this.statusCode < 300;
  }

  get statusCode(): number {
    return this.config.statusCode;
  }

  get headers(): Record<string, HeaderValue> {
    return this.config.headers.raw();
  }

  /** The raw body. */
  get stream(): ResponseBody {
    if (this.disturbed) throw this.usedError();
    return this.body;
  }

  buffer(): Promise<Buffer> {
    return this.consumeResponse();
  }

  async arrayBuffer(): Promise<ArrayBuffer> {
    return new Uint8Array(await this.consumeResponse()).buffer;
  }

  async text(): Promise<string> {
    return textOf(await this.consumeResponse());
  }

  /** If the body is not JSON, rejects with the body's text as the message. */
  async json<Value = unknown>(): Promise<Value> {
    const text = textOf(await this.consumeResponse(MOST_JSON_BYTES));
    try {
      return JSON.parse(text) as Value;
    } catch {
      throw new Error(text);
    }
  }

  async blob(): Promise<BlobImpl> {
    const type = this.config.headers.get('content-type') ?? '';
    return new BlobImpl([await this.consumeResponse()], { type });
  }

  /** Writes the body into a stream. If that is a file and does not get the whole body, the file is removed. */
  async download(
    fileOut: Writable,
    onProgress?: ((progress: Progress) => void) | null,
    validateOptions?: DigestOptions | null,
  ): Promise<void> {
    const body = this.take();
    const part = fileOut instanceof WriteStream ? partOf(fileOut) : undefined;
    const total = Number(this.config.headers.get('content-length')) || 0;
    const stages = [
      ...(typeof onProgress === 'function' ? [new ProgressCallbackTransform(total, onProgress)] : []),
      ...(validateOptions ? [new DigestTransform(validateOptions)] : []),
    ];
    try {
      await pipeline([body instanceof Readable ? body : Readable.from([bytesOf(body)]), ...stages, fileOut]);
    } catch (error) {
      await part?.remove();
      throw error;
    }
    if (fileOut instanceof WriteStream && !fileOut.closed) {
      await new Promise<void>((done) => fileOut.close(() => done()));
    }
  }

  private async consumeResponse(usualLimit = MOST_BYTES): Promise<Buffer> {
    const body = this.take();
    if (!(body instanceof Readable)) return bytesOf(body);
    const { requestURL, size } = this.config;
    const limit = size || usualLimit;
    try {
      return await collect(body, limit);
    } catch (error) {
      body.emit('cancel-request');
      if (error instanceof TooLarge) {
        throw new Error(`Content size at ${requestURL} over limit: ${limit}`, { cause: error });
      }
      const message = `Invalid response body while trying to fetch ${requestURL}: ${messageOf(error)}`;
      throw new Error(message, { cause: error });
    }
  }

  private take(): ResponseBody {
    if (this.disturbed) throw this.usedError();
    this.disturbed = true;
    return this.body;
  }

  private usedError(): Error {
    return new Error(`Response used already for: ${this.config.requestURL}`);
  }
}
