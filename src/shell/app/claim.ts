// The data folder can lie on a server, and then several computers have it. No socket reaches another computer. So the
// client that has the folder also says so in a file there, the claim:
// - Who finds no claim makes one. Of several computers, only one can create the file.
// - Who finds the claim of another computer adds a question mark. The client that made the claim looks at it every second
//   and removes the mark. If the mark stays, that client has crashed, and the new one writes its own claim over the old. If
//   several do so at the same moment, the last of them has the folder.
// - The claim of this computer holds nobody up, because here sockets tell whether that client still runs. So after a crash
//   or a power cut, the next client starts at once.
// - A client that finds its claim gone ends, and writes nothing more. That happens if its computer has slept while another
//   one took the folder, and if the disk with the pupil's real data folder has come only after the start.
import { randomBytes } from 'node:crypto';
import {
  closeSync,
  constants,
  existsSync,
  ftruncateSync,
  lstatSync,
  openSync,
  readFileSync,
  type RmOptions,
  rmSync,
  statSync,
  writeFileSync,
  writeSync,
} from 'node:fs';
import { readFile } from 'node:fs/promises';
import { hostname, tmpdir, uptime } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { removalSync } from '../system/disk';

/**
 * Opening the file shows what it holds on the server, even if this computer remembers something older. That takes two or
 * three small requests and writes nothing: for a room of 30 pupils, the server answers fewer than 100 of them a second.
 */
const LOOK_MS = 1000;

/** A living client answers within this time, even if it is busy. */
const ANSWER_MS = 3000;
const ASK_MS = 100;

/** After this time, nobody else who has found the same old claim will write over it. */
const SETTLED_MS = 500;

/**
 * A folder on this computer's own disk. Each claim has a file there, which proves that it was made here. The names of
 * computers prove less, since schools copy one disk to many computers. `tmpdir` is often empty after a restart on Linux.
 */
const OWN_DISK = process.platform === 'linux' ? '/var/tmp' : tmpdir();

/** Another computer has the data folder. */
export class OpenElsewhere extends Error {
  /** `isTaken` is true if the other client took the folder from this one. It may have ended, and then has no name. */
  constructor(
    readonly computer: string,
    readonly isTaken = false,
  ) {
    const other = computer ? `the computer "${computer}"` : 'another computer';
    super(`The client ${isTaken ? 'was opened' : 'is open'} on ${other}, which has the same data folder.`);
  }
}

/** A claim consists of a random word and the computer's name, as in "0f3a room-01". */
const wordIn = (claim = ''): string => claim.split(' ', 1)[0];
const computerIn = (claim = ''): string => claim.slice(wordIn(claim).length + 1);
const withoutMarks = (found: string): string => found.replace(/\?+$/, '');

/** The file on this computer's own disk that belongs to a claim. It is empty unless the browser's files must be copied. */
export const proofOf = (claim: string, ownDisk = OWN_DISK): string => join(ownDisk, `client-${wordIn(claim)}`);

/** Other errors mean that the server cannot be reached now, and tell nothing about the file. */
function expectMissing(error: unknown): undefined {
  if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
}

const claimIn = (folder: string): string => join(folder, 'claim');

/** Whether a client was ever started with this folder. Only a start makes one of these. */
const isUsed = (folder: string): boolean => ['instance', 'instance.key'].some((name) => existsSync(join(folder, name)));

/** Whether a client on any computer has this data folder, or has crashed there. */
export const isClaimed = (folder: string): boolean => existsSync(claimIn(folder));

/** The claims that this process holds. The client has one. */
const held: Claim[] = [];
process.once('exit', () => held.forEach((claim) => claim.drop()));

/**
 * Call this before you write a file that stays: it ends a client whose folder was taken while its computer slept. What
 * that client knows is old, and would replace what the pupil has done since.
 */
export const checkClaim = (): void => held.forEach((claim) => claim.check());

export class Claim {
  /** Whether the claim has replaced that of another computer, whose browser may still have its files open there. */
  isInherited = false;
  private readonly file: string;
  private own = '';
  /** Whether an earlier client on this computer has made the claim. */
  private isOld = false;
  /** The number that the disk has given to the data folder. */
  private folderId?: number;
  /** When the claim was last seen, by a clock that goes on while the computer sleeps. */
  private seenAt = 0;
  private timer?: NodeJS.Timeout;
  private lost: (error: Error) => void = () => {};
  private loss?: Error;

  /** `folder` is the data folder. */
  constructor(
    folder: string,
    private readonly computer = hostname(),
    private readonly ownDisk = OWN_DISK,
  ) {
    this.file = claimIn(folder);
  }

  /** Takes the folder for this computer. Fails if a client runs on another one. */
  async take(): Promise<void> {
    // Somebody else may have prepared the folder. A link could lead to a file of the pupil, and a pipe would never answer.
    if (lstatSync(this.file, { throwIfNoEntry: false })?.isFile() === false) rmSync(this.file);
    for (;;) {
      const found = this.read();
      if (found === undefined) {
        if (this.create()) return;
        continue;
      }
      const claim = withoutMarks(found);
      // A power cut or a full disk can leave an empty file, which belongs to nobody.
      if (claim && claim === this.own) return this.prove();
      if (this.isOfThisComputer(claim)) {
        this.own = claim;
        this.isOld = true;
        // That client may have ended before it had copied the browser's files.
        this.isInherited = !!statSync(proofOf(claim, this.ownDisk), { throwIfNoEntry: false })?.size;
        return;
      }
      const isLeft = await this.isLeft(claim);
      // Another start on this computer has taken the folder meanwhile. Its socket will tell whether it still runs.
      if (this.isOfThisComputer(claim)) continue;
      if (isLeft) {
        this.renew();
        this.isInherited = true;
        if (this.write(this.own)) await pause(SETTLED_MS);
      } else if (this.read() === claim) {
        this.drop();
        throw new OpenElsewhere(computerIn(claim));
      }
    }
  }

  /**
   * Answers other computers until this process ends. `lost` is called if one of them has taken the folder after all, or if
   * another folder is in its place. Call this only once the sockets have shown that no other client on this computer has
   * the folder.
   */
  hold(lost: (error: Error) => void): void {
    this.lost = lost;
    // Somebody may have deleted the socket of a client that still runs. It notices the new claim, and ends.
    if (this.isOld) {
      rmSync(proofOf(this.own, this.ownDisk), { force: true });
      this.renew();
      this.prove();
      this.write(this.own);
    }
    this.folderId = this.findFolder();
    this.seenAt = uptime();
    this.lookSoon();
    held.push(this);
  }

  /**
   * Fails if another computer has taken the folder, or if another folder is in its place. To take it, a client must have
   * asked in vain for some seconds. So the file is only read if this one has not looked for as long.
   */
  check(): void {
    const now = uptime();
    const isSeen = now - this.seenAt < ANSWER_MS / 1000 && this.findFolder() === this.folderId;
    if (this.timer && !isSeen) this.judge(this.read(), now);
    // Whoever hears of the loss may want to write it down.
    if (this.loss) throw this.loss;
  }

  /** Stops answering, like a client that has crashed. */
  stop(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }

  private lookSoon(): void {
    this.timer = setTimeout(() => void this.look(), LOOK_MS).unref();
  }

  private async look(): Promise<void> {
    const now = uptime();
    try {
      const found = await readFile(this.file, 'utf8').catch(expectMissing);
      if (this.timer) this.judge(found, now);
    } catch {
      // The next look may be luckier.
    }
    if (this.timer) this.lookSoon();
  }

  private judge(found: string | undefined, now: number): void {
    if (wordIn(found) === wordIn(this.own)) {
      this.seenAt = now;
      if (found !== this.own) this.write(this.own);
      return;
    }
    const isReplaced = this.findFolder() !== this.folderId;
    // The drive or the server may be away for a moment. Then there is no folder, or a new one that the log or the browser
    // has made in its place.
    if (found === undefined && isReplaced && !isUsed(dirname(this.file))) return;
    // It may have come back between these looks.
    const present = this.read();
    if (wordIn(present) !== wordIn(found)) return this.judge(present, now);
    this.stop();
    this.loss = isReplaced
      ? new Error('Another data folder has taken the place of the one with which the client was started.')
      : new OpenElsewhere(computerIn(withoutMarks(found ?? '')), true);
    this.lost(this.loss);
  }

  private findFolder = (): number | undefined => statSync(dirname(this.file), { throwIfNoEntry: false })?.ino;

  /** Asks whether the client that made this claim still runs. Returns true if nobody answers. */
  private async isLeft(claim: string): Promise<boolean> {
    this.write('?', constants.O_APPEND);
    // Counted, since a computer that stands still for a moment may not have seen the answer.
    for (let looks = ANSWER_MS / ASK_MS; looks >= 0; looks--) {
      if (!this.read()?.startsWith(`${claim}?`)) return false;
      await pause(ASK_MS);
    }
    return true;
  }

  /**
   * Containers can share the disk, and the name tells them apart. The word becomes the name of a file that is deleted, so it
   * must be one that a client has made.
   */
  private isOfThisComputer = (claim: string): boolean =>
    /^[\da-f]+ /.test(claim) && computerIn(claim) === this.computer && existsSync(proofOf(claim, this.ownDisk));

  /** Makes a new claim, which is not in the file yet. */
  private renew(): void {
    this.isOld = false;
    this.own = `${randomBytes(8).toString('hex')} ${this.computer}`;
  }

  /**
   * Makes the file that proves the claim to be of this computer. A claim that replaces another one gets it only once it has
   * settled. Until then, a second start on this computer has to ask, like one elsewhere. Otherwise it would overtake the
   * first one, and would not know that the browser's files must be copied.
   */
  private prove(): void {
    const proof = proofOf(this.own, this.ownDisk);
    try {
      writeFileSync(proof, this.isInherited ? 'inherited' : '', { flag: 'wx', mode: 0o600 });
    } catch (error) {
      // A full disk can leave an empty file, which would say that nothing is to be copied. Without a proof, the next client
      // has to ask after a crash, and copies the files.
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') this.disprove();
    }
  }

  /** Where this account may not enter the folder, even the removal of a file that is not there fails. */
  private disprove(removal: RmOptions = { force: true }): void {
    const proof = proofOf(this.own, this.ownDisk);
    if (existsSync(proof)) rmSync(proof, removal);
  }

  /** Call this once the browser's files have been copied, or have turned out to be free. */
  endInheritance(): void {
    if (!this.isInherited) return;
    this.isInherited = false;
    this.disprove(removalSync);
    this.prove();
  }

  private create(): boolean {
    this.renew();
    this.prove();
    try {
      writeFileSync(this.file, this.own, { flag: 'wx', mode: 0o600 });
      return true;
    } catch (error) {
      this.disprove();
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
      return false;
    }
  }

  /** Writes over the old text, so that nobody finds an empty file. Returns false if there is no file any more. */
  private write(text: string, mode = 0): boolean {
    let file: number;
    try {
      file = openSync(this.file, constants.O_WRONLY | mode);
    } catch (error) {
      expectMissing(error);
      return false;
    }
    try {
      writeSync(file, text);
      if (!mode) ftruncateSync(file, Buffer.byteLength(text));
    } finally {
      closeSync(file);
    }
    return true;
  }

  private read(): string | undefined {
    try {
      return readFileSync(this.file, 'utf8');
    } catch (error) {
      return expectMissing(error);
    }
  }

  /** Leaves the folder to other computers. */
  drop(): void {
    // Only the claim tells the next client that the browser's files must still be copied.
    if (this.timer && this.isInherited) return this.stop();
    this.disprove();
    if (this.timer && wordIn(this.read()) === wordIn(this.own)) rmSync(this.file, { force: true });
    this.stop();
  }
}
