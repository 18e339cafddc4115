import { execFile, spawn, type SpawnOptions } from 'node:child_process';
import { dirname, resolve } from 'node:path';
import { promisify } from 'node:util';
import type { HostApp, HostSystem } from '../types';
import { register } from './registration';
import { powerShell, systemProgram } from './windows';

/** Starts a program of the system and returns whether that was possible. */
function start(program: string, args: string[], options?: SpawnOptions): Promise<boolean> {
  return new Promise((done) => {
    const child = spawn(program, args, { detached: true, stdio: 'ignore', ...options });
    child.once('error', () => done(false));
    child.once('spawn', () => done(true));
    child.unref();
  });
}

/** Without quotes of its own the Explorer would split the target at commas, equals signs and blanks. */
async function explore(target: string, option: string): Promise<boolean> {
  if (target.includes('"')) return false;
  return start(systemProgram('..\\explorer.exe'), [`${option}"${target}"`], { windowsVerbatimArguments: true });
}

const run = promisify(execFile);

/** Fails if the person does not allow the installer to change the computer. The Explorer would not report that. */
const INSTALL = 'Start-Process -FilePath $env:INSTALLER';

/** Returns true once the system has confirmed that the installer runs. */
async function runInstaller(path: string): Promise<boolean> {
  try {
    if (process.platform === 'darwin') await run('open', [path]);
    else if (process.platform === 'win32') {
      const env = { ...process.env, INSTALLER: path };
      await run(...powerShell(INSTALL), { env, windowsHide: true });
    } else return false;
    return true;
  } catch {
    return false;
  }
}

interface Asked {
  what: 'path' | 'address' | 'folder' | 'scheme';
  value: string;
}

export class System implements HostSystem {
  /** For tests: all that the client has asked for. */
  readonly asked: Asked[] = [];
  /** For tests: without a display nothing is opened, and this says whether the call then counts as successful. */
  pretendsToOpen?: boolean;

  constructor(private readonly app: HostApp) {}

  openPath = (path: string): Promise<boolean> => this.ask('path', path, () => this.open(resolve(path)));
  openAddress = (url: string): Promise<boolean> => this.ask('address', url, () => this.open(url));

  showInFolder = (path: string): Promise<boolean> =>
    this.ask('folder', path, () => {
      if (process.platform === 'win32') return this.open(resolve(path), '/select,');
      return process.platform === 'darwin' ? start('open', ['-R', path]) : this.open(dirname(path));
    });

  canInstall = (): boolean => this.pretendsToOpen !== undefined || process.platform !== 'linux';

  install = (path: string): Promise<boolean> =>
    this.ask('path', path, async () => (this.app.settings.headless ? this.open(path) : runInstaller(path)));

  register = (command: readonly string[], scheme = ''): Promise<boolean> =>
    this.ask('scheme', scheme, () => register(this.app, command, scheme));

  private ask(what: Asked['what'], value: string, act: () => Promise<boolean>): Promise<boolean> {
    this.asked.push({ what, value });
    return act();
  }

  private open(target: string, explorerOption = ''): Promise<boolean> {
    // Without a display nobody would see it.
    if (this.app.settings.headless) return Promise.resolve(this.pretendsToOpen ?? false);
    if (process.platform === 'win32') return explore(target, explorerOption);
    return start(process.platform === 'darwin' ? 'open' : 'xdg-open', [target]);
  }
}
