import { spawn } from 'node:child_process';
import { chmodSync, mkdirSync } from 'node:fs';
import { constants } from 'node:os';
import { join } from 'node:path';
import type { Server } from 'node:net';
import { Emitter } from '../events';
import { faults } from '../faults';
import type { AppEvents, FolderName, HostApp, HostSettings } from '../types';
import { standardFolders } from './folders';
import { showLastWords } from './lastWords';
import { takeLock } from './lock';

/** What the application needs of windows and browser when it ends. */
export interface Ending {
  /** Asks every window to close; false when one refuses. */
  closeWindows(): boolean;
  /** Ends when the pages of the closing windows have had their say. */
  windowsGone(): Promise<unknown>;
  /** Ends when the browser has written what it keeps and has gone. */
  closeBrowser(): Promise<void>;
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
  private ready = false;
  private ending: Ending | null = null;
  private quitting = false;
  /** Paths among the arguments are relative to it; the client works elsewhere later. */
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
    // Login, store and logs are nobody else's to read.
    chmodSync(own, 0o700);
  }

  /** False when another process holds the data folder; it has this one's arguments then. */
  async acquire(): Promise<boolean> {
    const mine = { argv: this.settings.argv ?? process.argv, folder: process.cwd() };
    this.lock = await takeLock(this.path('userData'), mine, ({ argv, folder }) =>
      this.emit('second-instance', argv, folder),
    );
    return this.hasLock();
  }

  hasLock = (): boolean => this.lock !== null;

  path(name: FolderName): string {
    this.folders ??= standardFolders(this.settings);
    return name === 'userData' ? join(this.folders.appData, this.settings.name) : this.folders[name];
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

  /** Ctrl-C and the end of a session are ways out like any other, though nobody can refuse them. */
  quitOnSignals(): void {
    let hasCome = false;
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
      process.on(signal, () => {
        // A second Ctrl-C is impatience. The others come twice by themselves: to the whole command, and passed on by it.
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

  /** The browser's end is expected from now on. */
  expectEnd(): void {
    this.quitting = true;
  }

  /** `lastFaults` is what the browser has complained of before. */
  browserLost(lastFaults: string): void {
    if (!this.quitting)
      this.fail('The browser that shows the client has ended unexpectedly.', BROWSER_LOST, lastFaults);
  }

  /**
   * For good. The person who looks at the screen hears of it, too: a client without windows would only be in the way.
   * `details` are for support alone.
   */
  fail(message: string, exitCode = 1, details = ''): void {
    console.error(message);
    this.failure = `${message} ${details}`.trim();
    this.emit('fault', this.failure);
    const { headless, title, name } = this.settings;
    const advice = '客户端遇到问题，不能继续。请重新打开；如果问题还在，请把下面这句话告诉老师：';
    if (!headless) showLastWords(title || name, `${advice}\n\n${message}`);
    process.exit(exitCode);
  }

  exit(exitCode = 0): void {
    process.exit(exitCode);
  }

  relaunch(args: string[] = process.argv.slice(2)): void {
    process.once('exit', () => {
      const options = { cwd: this.startFolder, detached: true, stdio: 'ignore' } as const;
      spawn(process.execPath, [process.argv[1], ...args], options).unref();
    });
  }
}
