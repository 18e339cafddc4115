import { readdirSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { LocalDataLog } from '@/logger';
import { replaceFile } from './replaceFile';

const retryDelay = 1000;

interface Member {
  /** The value as JSON. */
  text: string;
  /** Its line in the file: to join and encode the texts again takes ten times as long as to write them. */
  line: Buffer;
}

const member = (name: string, text: string): Member => ({
  text,
  line: Buffer.from(`${JSON.stringify(name)}: ${text}`),
});

const [start, between, end] = ['{\n', ',\n', '\n}\n'].map((text) => Buffer.from(text)) as [Buffer, Buffer, Buffer];

/**
 * The members of one JSON object in a file, each as its JSON text, so that every reader gets a copy of its own.
 * This process is the file's only writer.
 */
export class StoreFile {
  private members?: Map<string, Member>;
  /** The file on disk is older than the members. */
  private isBehind = false;
  /** The file could not be read and must not be written over before it is out of the way. */
  private isInTheWay = false;
  private retry?: NodeJS.Timeout;

  constructor(private readonly path: string) {}

  get(name: string): string | undefined {
    return this.load().get(name)?.text;
  }

  /** Changes a member without writing the file; answers whether it differs from before. */
  put(name: string, text: string | undefined): boolean {
    const members = this.load();
    if (members.get(name)?.text === text) return false;
    if (text === undefined) members.delete(name);
    else members.set(name, member(name, text));
    this.isBehind = true;
    return true;
  }

  /** Brings the file up to date; true when everything that was put is on disk. */
  save(): boolean {
    if (!this.isBehind) return true;
    try {
      if (this.isInTheWay) this.putAside();
      const lines = [...this.load().values()].flatMap(({ line }, index) => (index === 0 ? [line] : [between, line]));
      replaceFile(this.path, Buffer.concat([start, ...lines, end]));
      this.isBehind = false;
    } catch (error) {
      // One line for each row of failures; the members are kept in memory and tried again.
      if (!this.retry) LocalDataLog.error('写入本地数据失败', this.path, error);
      clearTimeout(this.retry);
      this.retry = setTimeout(() => this.save(), retryDelay).unref();
      return false;
    }
    clearTimeout(this.retry);
    this.retry = undefined;
    return true;
  }

  private load(): Map<string, Member> {
    this.members ??= this.read();
    return this.members;
  }

  private read(): Map<string, Member> {
    this.removeUnfinished();
    try {
      const content: unknown = JSON.parse(readFileSync(this.path, 'utf8'));
      if (typeof content !== 'object' || content === null || Array.isArray(content)) throw new Error('not an object');
      return new Map(Object.entries(content).map(([name, value]) => [name, member(name, JSON.stringify(value))]));
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return new Map();
      LocalDataLog.error('本地数据文件损坏', this.path, error);
      this.isInTheWay = true;
      try {
        this.putAside();
      } catch (reason) {
        LocalDataLog.error('本地数据文件备份失败', this.path, reason);
      }
      return new Map();
    }
  }

  private putAside(): void {
    const aside = `${this.path}.${new Date().toISOString().replaceAll(/[:.]/g, '-')}.damaged`;
    renameSync(this.path, aside);
    this.isInTheWay = false;
    LocalDataLog.error('损坏的本地数据文件已保留', aside);
  }

  /** What an earlier process left that was killed while it wrote. */
  private removeUnfinished(): void {
    const folder = dirname(this.path);
    try {
      const left = readdirSync(folder).filter(
        (name) => name.startsWith(`${basename(this.path)}.`) && name.endsWith('.new'),
      );
      for (const name of left) rmSync(join(folder, name), { force: true });
    } catch {
      // There is no folder before the first write.
    }
  }
}
