import { readdirSync, readFileSync, rmSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { isEqual } from 'lodash-es';
import { LocalDataLog } from '@/logger';
import { checkClaim } from '@/shell/app/claim';
import { takeNameSync } from '@/shell/system/disk';
import { writeWhole } from '@/utils/writeWhole';
import { encode, jsonPieces } from './jsonPieces';
import { OWN, replaceFile } from './replaceFile';

const retryDelay = 1000;
/** Time between a change and its flushed copy. A power cut loses no more. A shorter time would keep the disk busy. */
const copyDelay = 1000;
/** Time between a change that can wait and its write. The home page appears in the meantime. */
const gatherDelay = 5000;

/** Plain data as JSON has it. Nobody can change a value, so all its readers can share it. */
class Member {
  private pieces?: Uint8Array[];

  constructor(
    private readonly name: string,
    readonly value: unknown,
  ) {
    freeze(value);
  }

  /** The member's line in the file. */
  get line(): Uint8Array[] {
    return (this.pieces ??= [encode(`${JSON.stringify(this.name)}: `), ...jsonPieces(this.value)]);
  }
}

/** Parts that are frozen have been in the store before. */
function freeze(value: unknown): void {
  if (typeof value !== 'object' || value === null || Object.isFrozen(value)) return;
  Object.values(value).forEach(freeze);
  Object.freeze(value);
}

const [start, between, end] = [encode('{\n'), encode(',\n'), encode('\n}\n')];

/** What happened while the file could not be read. */
interface Meanwhile {
  /** Names whose values somebody has asked for and did not get. */
  missed: Set<string>;
  changed: Set<string>;
}

/**
 * The members of one JSON object in a file. This process is the file's only writer. A file that cannot be read stays as
 * it is, and is read again later. Until then there are only the members that have been put.
 *
 * `save` writes the file at once, but flushing it to the disk would take too long. After a power cut, the file may
 * therefore hold nothing but zeros. So a flushed copy is written in the background, and is used if the file is
 * damaged or missing.
 */
export class StoreFile {
  private members = new Map<string, Member>();
  private isOpen = false;
  /** Undefined once the file has been read. */
  private unread?: Meanwhile = { missed: new Set(), changed: new Set() };
  /** The names of changed members that the file does not have yet. */
  private readonly unsaved = new Set<string>();
  /** Damaged files that must be renamed before a new file can take their place. */
  private readonly inTheWay = new Set<string>();
  private retry?: NodeJS.Timeout;
  private copying?: NodeJS.Timeout;
  private gathering?: NodeJS.Timeout;
  private readonly copy: string;

  /** `onFound` gets the names of members that somebody has asked for in vain, and that are in the file after all. */
  constructor(
    private readonly path: string,
    private readonly onFound: (names: string[]) => void = () => {},
  ) {
    this.copy = `${path}.copy`;
  }

  /** Returns the value itself, which nobody can change. */
  get(name: string): unknown {
    this.load();
    if (!this.unread?.changed.has(name)) this.unread?.missed.add(name);
    return this.members.get(name)?.value;
  }

  /**
   * Changes a member without writing the file, and freezes the value. Returns whether the member differs from before.
   */
  put(name: string, value: unknown): boolean {
    // The file is not read again here: the new value may come from a reader that has just missed the file's value.
    if (!this.isOpen) this.load();
    this.unread?.changed.add(name);
    if (!this.unread && isEqual(this.members.get(name)?.value, value)) return false;
    if (value === undefined) this.members.delete(name);
    else this.members.set(name, new Member(name, value));
    this.unsaved.add(name);
    return true;
  }

  /** Brings the file up to date if it lacks a change of these members. Returns whether it has them all. */
  save(names: Iterable<string> = this.unsaved): boolean {
    if (!this.load()) return false;
    try {
      if ([...names].some((name) => this.unsaved.has(name))) this.write();
    } catch (error) {
      this.tryAgain('写入本地数据失败', error);
      return false;
    }
    if (this.unsaved.size > 0) return true;
    clearTimeout(this.retry);
    this.retry = undefined;
    return true;
  }

  /** Brings the file up to date some seconds later, with all changes until then. */
  saveSoon(): void {
    this.gathering ??= setTimeout(() => this.finish(), gatherDelay).unref();
  }

  /** Writes what `saveSoon` has put off. */
  finish(): void {
    if (!this.gathering) return;
    clearTimeout(this.gathering);
    this.gathering = undefined;
    this.save();
  }

  private write(): void {
    for (const path of this.inTheWay) this.putAside(path);
    replaceFile(this.path, this.content(), { isFlushed: false });
    this.unsaved.clear();
    this.copying ??= setTimeout(() => void this.writeCopy(), copyDelay).unref();
  }

  private async writeCopy(): Promise<void> {
    this.copying = undefined;
    try {
      checkClaim();
      await writeWhole(this.copy, this.content(), OWN);
    } catch (error) {
      LocalDataLog.error('本地数据副本写入失败', this.copy, error);
    }
  }

  private content(): Buffer {
    const lines = [...this.members.values()].flatMap(({ line }, index) => (index === 0 ? line : [between, ...line]));
    return Buffer.concat([start, ...lines, end]);
  }

  /** Logs only the first of several failures in a row. The members stay in memory. */
  private tryAgain(what: string, error: unknown): void {
    const isFirst = !this.retry;
    clearTimeout(this.retry);
    this.retry = setTimeout(() => this.save(), retryDelay).unref();
    if (isFirst) LocalDataLog.error(what, this.path, error);
  }

  /** Returns whether the file has been read, now or earlier. */
  private load(): boolean {
    if (!this.unread) return true;
    if (!this.isOpen) this.removeUnfinished();
    this.isOpen = true;
    let stored: Map<string, Member> | undefined;
    try {
      stored = this.read(this.path) ?? this.readCopy();
    } catch (error) {
      this.tryAgain('读取本地数据失败', error);
      return false;
    }
    this.takeOver(stored ?? new Map<string, Member>(), this.unread);
    return true;
  }

  private readCopy(): Map<string, Member> | undefined {
    const stored = this.read(this.copy);
    if (!stored) return undefined;
    LocalDataLog.error('本地数据已从副本恢复', this.copy);
    for (const name of stored.keys()) this.unsaved.add(name);
    return stored;
  }

  /** Applies the changes to the file's members, except where somebody has missed the file's value before the change. */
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
    // Called later, because somebody is just reading or writing a value.
    if (found.length > 0) setTimeout(() => this.onFound(found)).unref();
  }

  /** Returns nothing if the file is missing or damaged. Throws if it cannot be read now. */
  private read(path: string): Map<string, Member> | undefined {
    let text: string;
    try {
      text = readFileSync(path, 'utf8');
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined;
      throw error;
    }
    try {
      const content: unknown = JSON.parse(text);
      if (typeof content !== 'object' || content === null || Array.isArray(content)) throw new Error('not an object');
      return new Map(Object.entries(content).map(([name, value]) => [name, new Member(name, value)]));
    } catch (error) {
      LocalDataLog.error('本地数据文件损坏', path, error);
      this.inTheWay.add(path);
      try {
        this.putAside(path);
      } catch (reason) {
        LocalDataLog.error('本地数据文件备份失败', path, reason);
      }
      return undefined;
    }
  }

  private putAside(path: string): void {
    const aside = `${path}.${new Date().toISOString().replaceAll(/[:.]/g, '-')}.damaged`;
    takeNameSync(path, aside);
    this.inTheWay.delete(path);
    LocalDataLog.error('损坏的本地数据文件已保留', aside);
  }

  /** Removes the unfinished files of an earlier process that was killed while it wrote. */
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
