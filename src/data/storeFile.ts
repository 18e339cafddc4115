import { readdirSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { LocalDataLog } from '@/logger';
import { replaceFile } from './replaceFile';

const retryDelay = 1000;

interface Member {
  /** The value as JSON. */
  text: string;
  /** Its line in the file: to join and encode the texts again takes ten times as long as to write them. */
  line: Uint8Array;
}

/** `Buffer.from` cuts short lines from a shared block, and each line that stays would keep its whole block. */
const encoder = new TextEncoder();

const member = (name: string, text: string): Member => ({
  text,
  line: encoder.encode(`${JSON.stringify(name)}: ${text}`),
});

const [start, between, end] = ['{\n', ',\n', '\n}\n'].map((text) => Buffer.from(text)) as [Buffer, Buffer, Buffer];

/** What happened while the file could not be read. */
interface Meanwhile {
  /** Names whose values were asked for in vain. */
  missed: Set<string>;
  changed: Set<string>;
}

/**
 * The members of one JSON object in a file, each as its JSON text, so that every reader gets a copy of its own.
 * This process is the file's only writer. A file that cannot be read is left alone and tried again; until then there
 * are only the members that were put.
 */
export class StoreFile {
  private members = new Map<string, Member>();
  private isOpen = false;
  /** Absent once the file has been read. */
  private unread?: Meanwhile = { missed: new Set(), changed: new Set() };
  /** The file on disk is older than the members. */
  private isBehind = false;
  /** The file is damaged and must not be written over before it is out of the way. */
  private isInTheWay = false;
  private retry?: NodeJS.Timeout;

  /** `onFound` hears of members that were missed and have turned up in the file. */
  constructor(
    private readonly path: string,
    private readonly onFound: (names: string[]) => void = () => {},
  ) {}

  get(name: string): string | undefined {
    this.load();
    if (!this.unread?.changed.has(name)) this.unread?.missed.add(name);
    return this.members.get(name)?.text;
  }

  /** Changes a member without writing the file; answers whether it differs from before. */
  put(name: string, text: string | undefined): boolean {
    // No second try here: the text may stem from a value that was missed a moment ago.
    if (!this.isOpen) this.load();
    this.unread?.changed.add(name);
    if (!this.unread && this.members.get(name)?.text === text) return false;
    if (text === undefined) this.members.delete(name);
    else this.members.set(name, member(name, text));
    this.isBehind = true;
    return true;
  }

  /** Brings the file up to date; true when it holds the members. */
  save(): boolean {
    if (!this.load()) return false;
    try {
      if (this.isBehind) this.write();
    } catch (error) {
      this.tryAgain('写入本地数据失败', error);
      return false;
    }
    clearTimeout(this.retry);
    this.retry = undefined;
    return true;
  }

  private write(): void {
    if (this.isInTheWay) this.putAside();
    const lines = [...this.members.values()].flatMap(({ line }, index) => (index === 0 ? [line] : [between, line]));
    replaceFile(this.path, Buffer.concat([start, ...lines, end]));
    this.isBehind = false;
  }

  /** One line for each row of failures; the members are kept in memory. */
  private tryAgain(what: string, error: unknown): void {
    const isFirst = !this.retry;
    clearTimeout(this.retry);
    this.retry = setTimeout(() => this.save(), retryDelay).unref();
    if (isFirst) LocalDataLog.error(what, this.path, error);
  }

  /** Whether the file has been read, now or earlier. */
  private load(): boolean {
    if (!this.unread) return true;
    if (!this.isOpen) this.removeUnfinished();
    this.isOpen = true;
    let text = '{}';
    try {
      text = readFileSync(this.path, 'utf8');
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') {
        this.tryAgain('读取本地数据失败', error);
        return false;
      }
    }
    this.takeOver(this.parse(text), this.unread);
    return true;
  }

  /** Changes are laid over the file's members, but for those whose maker looked for the member and took it for absent. */
  private takeOver(stored: Map<string, Member>, { missed, changed }: Meanwhile): void {
    const found = [...missed].filter((name) => stored.has(name));
    for (const name of changed) {
      if (found.includes(name)) continue;
      const mine = this.members.get(name);
      if (mine) stored.set(name, mine);
      else stored.delete(name);
    }
    this.members = stored;
    this.unread = undefined;
    // Not in the middle of somebody's read or write.
    if (found.length > 0) setTimeout(() => this.onFound(found)).unref();
  }

  private parse(text: string): Map<string, Member> {
    try {
      const content: unknown = JSON.parse(text);
      if (typeof content !== 'object' || content === null || Array.isArray(content)) throw new Error('not an object');
      return new Map(Object.entries(content).map(([name, value]) => [name, member(name, JSON.stringify(value))]));
    } catch (error) {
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
