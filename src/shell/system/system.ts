import { spawn } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { HostApp, HostSystem } from '../types';

/** Starts a program of the system and tells whether it could be started. */
function start(program: string, args: string[]): Promise<boolean> {
  return new Promise((done) => {
    const child = spawn(program, args, { detached: true, stdio: 'ignore' });
    child.once('error', () => done(false));
    child.once('spawn', () => done(true));
    child.unref();
  });
}

/** Not every desktop understands quotes round a word that needs none. */
const quoted = (word: string): string => (/^[\w/.:=-]+$/.test(word) ? word : `"${word}"`);

export class System implements HostSystem {
  readonly asked: HostSystem['asked'][number][] = [];

  constructor(private readonly app: HostApp) {}

  pretendsToOpen = false;

  openPath = (path: string): Promise<boolean> => this.ask('path', path, () => this.open(path));
  openAddress = (url: string): Promise<boolean> => this.ask('address', url, () => this.open(url));

  showInFolder = (path: string): Promise<boolean> =>
    this.ask('folder', path, () => {
      if (process.platform === 'win32') return start('explorer.exe', [`/select,${path}`]);
      return process.platform === 'darwin' ? start('open', ['-R', path]) : this.open(dirname(path));
    });

  registerScheme = (scheme: string, command: readonly string[]): Promise<boolean> =>
    this.ask('scheme', scheme, async () => {
      // Elsewhere the installer registers the scheme.
      if (process.platform !== 'linux') return false;
      const id = `${this.app.settings.name}-${scheme}.desktop`;
      const folder = this.app.settings.dataDir
        ? join(this.app.path('home'), 'applications')
        : join(process.env.XDG_DATA_HOME ?? join(this.app.path('home'), '.local', 'share'), 'applications');
      mkdirSync(folder, { recursive: true });
      writeFileSync(
        join(folder, id),
        `[Desktop Entry]\nType=Application\nName=${this.app.settings.name}\nNoDisplay=true\n` +
          `Exec=${command.map(quoted).join(' ')} %u\nMimeType=x-scheme-handler/${scheme};\n`,
      );
      if (this.app.settings.dataDir) return true;
      return start('xdg-mime', ['default', id, `x-scheme-handler/${scheme}`]);
    });

  private ask(what: HostSystem['asked'][number]['what'], value: string, act: () => Promise<boolean>): Promise<boolean> {
    this.asked.push({ what, value });
    return act();
  }

  private open(target: string): Promise<boolean> {
    // Without a display there is nobody to open it for.
    if (this.app.settings.headless) return Promise.resolve(this.pretendsToOpen);
    if (process.platform === 'win32') return start('explorer.exe', [target]);
    return start(process.platform === 'darwin' ? 'open' : 'xdg-open', [target]);
  }
}
