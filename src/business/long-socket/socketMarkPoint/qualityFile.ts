import { appendFile, mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { EOL } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { pack } from '@/common/system/archive';
import { removal, takeName } from '@/shell/system/disk';
import { SocketMarkPointLog as log } from '@/logger';
import { isObject } from '@/utils/kinds';
import type { Fields } from '../declare';
import { reasonOf } from '../log';

export const ZIP_NAME = 'data.json.zip';

/** Lines are gathered for this time in milliseconds and written together. One write per signal would delay the next. */
const GATHERING = 50;

/** Returns no records at all if a line is broken. */
function recordsIn(text: string): unknown[] {
  try {
    return text.split(/\r?\n/).flatMap((line) => (line ? [JSON.parse(line) as unknown] : []));
  } catch {
    return [];
  }
}

/** The quality log on disk. Its steps run in the order of the calls, and `append` does not wait for them. */
export class QualityFile {
  private readonly path: string;
  private readonly zip: string;
  private work: Promise<unknown> = Promise.resolve();
  /** Lines that are not being written yet. Later lines can still be added. */
  private waiting?: string[];

  constructor(private readonly folder: string) {
    this.path = join(folder, 'data.json');
    this.zip = join(folder, ZIP_NAME);
  }

  append(records: Fields[]): void {
    const text = records.map((record) => JSON.stringify(record)).join('\n') + EOL;
    if (this.waiting) return void this.waiting.push(text);
    const texts = [text];
    this.inTurn(async () => {
      await pause(GATHERING);
      if (this.waiting === texts) this.waiting = undefined;
      await appendFile(this.path, texts.join(''));
    }).catch((error: unknown) => log.error('writeLog2File', reasonOf(error)));
    this.waiting = texts;
  }

  /** Begins an empty file and returns the lines that an earlier room has left in it. */
  begin(): Promise<{ archive: Buffer; first?: Fields } | undefined> {
    return this.inTurn(async () => {
      await mkdir(this.folder, { recursive: true });
      const text = await readFile(this.path, { encoding: 'utf8', flag: 'a+' });
      if (!text) return undefined;
      const [first] = recordsIn(text);
      return { archive: await this.packAndEmpty(), first: isObject(first) ? first : undefined };
    });
  }

  /** Returns all lines so far as an archive and empties the file. */
  take(): Promise<Buffer> {
    return this.inTurn(() => this.packAndEmpty());
  }

  /** Keeps the lines so far in another file, which a developer can read. */
  setAside(time: number): Promise<void> {
    return this.inTurn(async () => {
      await takeName(this.path, join(this.folder, `data.${time}.json`));
      await writeFile(this.path, '');
    });
  }

  private async packAndEmpty(): Promise<Buffer> {
    await pack(this.path, this.zip, { kind: 'zip' });
    const archive = await readFile(this.zip);
    await writeFile(this.path, '');
    await rm(this.zip, removal);
    return archive;
  }

  private inTurn<Value>(step: () => Promise<Value>): Promise<Value> {
    this.waiting = undefined;
    const done = this.work.then(step);
    // The caller gets the failure. The next step runs in any case.
    this.work = done.catch(() => undefined);
    return done;
  }
}
