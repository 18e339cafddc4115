import { spawn } from 'node:child_process';
import { chmodSync, mkdirSync, rmSync, statfsSync, writeFileSync } from 'node:fs';
import { constants } from 'node:os';
import { join } from 'node:path';
import type { Server } from 'node:net';
import { Emitter } from '../events';
import { faults } from '../faults';
import { isFull } from '../system/disk';
import type { AppEvents, FolderName, HostApp, HostSettings } from '../types';
import { adviceFor } from './advice';
import { Claim } from './claim';
import { standardFolders } from './folders';
import { showLastWords } from './lastWords';
import { type Holder, takeLock } from './lock';

/** What the application needs from windows and browser in order to end. */
export interface Ending {
  /** Asks every window to close; false when one refuses. */
  closeWindows(): boolean;
  /** Resolves when the closing events of all pages have run. */
  windowsGone(): Promise<unknown>;
  /** Resolves when the browser has saved its data and has ended. */
  closeBrowser(): Promise<void>;
}

/** Twice what the browser writes at its first start. With less it hangs, and says nothing. */
const FIRST_START_BYTES = 10_000_000;

/** Only writing tells how much of a disk the account may use. */
function mayWrite(file: string, bytes: number): boolean {
  try {
    writeFileSync(file, Buffer.alloc(bytes));
    return true;
  } catch (error) {
    if (isFull(error)) return false;
    throw error;
  } finally {
    rmSync(file, { force: true });
  }
}

/** The exit code of a client whose browser has died. */
const BROWSER_LOST = 3;

export class App extends Emitter<AppEvents> implements HostApp {
  settings: Readonly<HostSettings> = { name: 'client', headless: false };
  engineVersion = '';
  failure?: string;
  readonly switches: { name: string; value?: string }[] = [];
  private folders?: ReturnType<typeof standardFolders>;
  private lock: Server | null = null;
  /** What keeps other computers from using the data folder. */
  claim?: Claim;
  private ready = false;
  private ending: Ending | null = null;
  private quitting = false;
  /** The client changes its working folder later, but paths among its arguments are relative to this one. */
  private readonly startFolder = process.cwd();

  constructor() {
    super();
    faults.on('fault', (text) => this.emit('fault', text));
  }

  get packaged(): boolean {
    return this.settings.packaged ?? false;
  }

  configure(settings: HostSettings): void {
    this.settings = Object.freeze({ ...settings });
    this.folders = undefined;
    const own = this.path('userData');
    mkdirSync(own, { recursive: true });
    // No other account may read login, store and logs.
    chmodSync(own, 0o700);
  }

  /**
   * Takes the data folder. Returns false if another process holds it, which then gets this one's arguments. If another
   * computer takes the folder later, this client ends. `killBrowser` then keeps the browser from saving anything there.
   */
  async acquire(killBrowser: () => void): Promise<boolean> {
    const mine = { argv: this.settings.argv ?? process.argv, folder: process.cwd() };
    const self: Holder = {
      heard: ({ argv, folder }) => this.emit('second-instance', argv, folder),
      isEnding: () => this.quitting,
    };
    const claim = new Claim(this.path('userData'));
    this.lock = await takeLock(this.path('userData'), mine, self, claim);
    if (!this.lock) return false;
    this.claim = claim;
    claim.hold((error) => {
      killBrowser();
      this.fail(error);
    });
    return true;
  }

  hasLock = (): boolean => this.lock !== null;

  path(name: FolderName): string {
    this.folders ??= standardFolders(this.settings);
    return name === 'userData' ? join(this.folders.appData, this.settings.name) : this.folders[name];
  }

  /** Throws if there is no room for a first start. */
  checkSpace(): void {
    const folder = this.path('userData');
    const { bavail, bsize } = statfsSync(folder);
    const isRoomy = bavail * bsize >= FIRST_START_BYTES && mayWrite(join(folder, 'space'), FIRST_START_BYTES);
    if (!isRoomy) throw Object.assign(new Error(`ENOSPC: the disk is full, '${folder}'`), { code: 'ENOSPC' });
  }

  addSwitch(name: string, value?: string): void {
    this.switches.push(value === undefined ? { name } : { name, value });
  }

  whenReady(): Promise<void> {
    return this.ready ? Promise.resolve() : new Promise((done) => this.once('ready', done));
  }

  begin(ending: Ending): void {
    this.ending = ending;
    this.ready = true;
    this.emit('ready');
  }

  quit(exitCode = 0): void {
    if (this.quitting) return;
    let refused = false;
    this.emit('before-quit', { preventDefault: () => (refused = true) });
    if (refused || this.ending?.closeWindows() === false) return;
    void this.leave(exitCode);
  }

  /** Makes Ctrl-C and the end of a session quit the client in the usual way, except that nobody can refuse. */
  quitOnSignals(): void {
    let hasCome = false;
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
      process.on(signal, () => {
        // A second Ctrl-C means that the person does not want to wait. The other signals often come twice by
        // themselves: once to the whole process group, and once more from the command that started the client.
        if ((hasCome && signal === 'SIGINT') || !this.ready) this.exit(128 + constants.signals[signal]);
        hasCome = true;
        this.quit();
        void this.leave(0);
      });
    }
  }

  private async leave(exitCode: number): Promise<void> {
    if (this.quitting) return;
    this.quitting = true;
    await this.ending?.windowsGone();
    this.emit('will-quit');
    this.emit('quit', exitCode);
    await this.ending?.closeBrowser();
    process.exit(exitCode);
  }

  windowsClosed(): void {
    if (this.quitting || this.emit('window-all-closed')) return;
    void this.leave(0);
  }

  /** From now on the end of the browser is no fault. */
  expectEnd(): void {
    this.quitting = true;
  }

  /** `exitCode` is the browser's own, and `lastFaults` holds its last error messages. */
  browserLost(exitCode: number | null, lastFaults: string): void {
    if (this.quitting) return;
    // On Windows, the browser ends by itself when the person logs off or shuts the machine down. The client, which has no
    // windows of its own there, is not told.
    if (process.platform === 'win32' && exitCode === 0) {
      this.quitting = true;
      this.emit('will-quit');
      this.emit('quit', 0);
      process.exit(0);
    }
    this.fail(new Error('The browser that shows the client has ended unexpectedly.'), BROWSER_LOST, lastFaults);
  }

  /** Ends a client that cannot go on, and tells the person why. `details` are for support alone. */
  fail(error: Error, exitCode = 1, details = ''): void {
    // Node.js has no name for a used up share of the disk.
    const message = isFull(error)
      ? error.message.replace(/^unknown[^,]*/i, 'EDQUOT: disk quota exceeded')
      : error.message;
    console.error(message);
    this.failure = `${message} ${details}`.trim();
    this.emit('fault', this.failure);
    const { headless, title, name } = this.settings;
    const [chinese, english] = adviceFor(error).map((words) => `${words}\n\n${message}`);
    if (!headless) showLastWords(title || name, chinese, english);
    process.exit(exitCode);
  }

  exit(exitCode = 0): void {
    process.exit(exitCode);
  }

  relaunch(args: string[] = process.argv.slice(2)): void {
    process.once('exit', () => {
      const options = { cwd: this.startFolder, detached: true, stdio: 'ignore' } as const;
      spawn(process.execPath, [...process.execArgv, process.argv[1], ...args], options).unref();
    });
  }
}
