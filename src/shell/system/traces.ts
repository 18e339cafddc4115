import { appendFile, mkdir, mkdtemp } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { Pipe } from '../browser/pipe';

/** Makes traces one after the other, since the browser makes only one at a time. */
export class Traces {
  private last: Promise<unknown> = Promise.resolve();

  constructor(private readonly pipe: Pipe) {}

  inTurn<Result>(trace: () => Promise<Result>): Promise<Result> {
    const result = this.last.then(trace);
    // The failure reaches the caller through `result`; the next trace must not fail because of it.
    this.last = result.catch(() => {});
    return result;
  }

  /** A trace contains the addresses of all pages, so its folder is closed to all other accounts. */
  async record(ms: number, temp: string): Promise<string> {
    const handle = await this.inTurn(() => this.everything(ms));
    try {
      await mkdir(temp, { recursive: true });
      const file = join(await mkdtemp(join(temp, 'trace-')), 'trace.json');
      for (;;) {
        const { data, base64Encoded, eof } = await this.pipe.send('IO.read', { handle, size: 2 ** 20 });
        await appendFile(file, data, base64Encoded ? 'base64' : 'utf8');
        if (eof) return file;
      }
    } finally {
      this.pipe.tell('IO.close', { handle });
    }
  }

  private async everything(ms: number): Promise<string> {
    const traceConfig = { includedCategories: ['*'] };
    await this.pipe.send('Tracing.start', { transferMode: 'ReturnAsStream', traceConfig });
    await pause(ms);
    const complete = new Promise<string>((done) => {
      const off = this.pipe.on('Tracing.tracingComplete', ({ stream = '' }) => {
        off();
        done(stream);
      });
    });
    await this.pipe.send('Tracing.end');
    return complete;
  }
}
