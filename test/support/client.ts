// Drives the built client over its control channel.
import { type ChildProcess, spawn } from 'node:child_process';
import { EventEmitter, once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { resolve } from 'node:path';
import { createInterface } from 'node:readline';
import type { RuntimeConfig } from '@/config/runtimeTypes';
import { lineOf } from '@/index/control/line';
import type { Rect } from '@/shell';
import type { Asked, Commands, ControlAnswer, ControlEvent, WindowInfo } from './control';
import { layOutClient, type Installed } from '../../tools/package.mjs';
import { decode, type Picture } from './pictures';
import { seedProfile, seedStore } from './profile';
import { clients, pageFaults, testFolder } from './tracks';
import { installedClient, isWindows, slowness, startOnWindows, windowsNode } from './windows/client';
import { fitForWine } from './windows/program';

/** A Node.js program and the code that it runs. */
export type Program = Pick<Installed, 'exe' | 'main'>;

interface School {
  /** Writes a runtime file that leads the client to this school. */
  runtimeFile(folder: string, extra?: Record<string, unknown>): Promise<string>;
}

/** Installs the school's client below this folder. */
export async function install(school: School, folder?: string): Promise<Installed> {
  const client = await layOutClient({
    runtime: await school.runtimeFile(await testFolder()),
    platform: isWindows ? 'win32' : undefined,
    folder: folder ?? (await testFolder()),
  });
  if (isWindows) await fitForWine(client.exe);
  return client;
}

export interface ClientOptions {
  school: School;
  /** By default each client has its own folder. Pass one (see `testFolder`) to start a second client with it. */
  dataDir?: string;
  args?: string[];
  env?: NodeJS.ProcessEnv;
  /** Values that are added to the school's runtime file, or replace some there. */
  runtime?: Record<string, unknown>;
  /** An installed client, in place of the one that runs from its core package folder. */
  program?: Program;
  /** The X display to run on, such as ":99". Without it, the client runs headless. */
  display?: string;
}

export interface Ended {
  code: number | null;
  signal: NodeJS.Signals | null;
  stderr: string;
}

const fromCoreFolder: Program = {
  exe: isWindows ? windowsNode : process.execPath,
  main: resolve('dist/client/src/index/main.js'),
};

/**
 * Starts the built client. It ends with the test that has started it, or with the file if that was `beforeAll`.
 * Commands may follow at once: the client carries them out as soon as it is ready.
 */
export async function startClient({ school, runtime, env, display, ...options }: ClientOptions): Promise<Client> {
  const dataDir = options.dataDir ?? (await testFolder());
  const runtimeFile = await school.runtimeFile(await testFolder(), runtime);
  const config = JSON.parse(await readFile(runtimeFile, 'utf8')) as RuntimeConfig;
  seedProfile(dataDir, config.appName);
  seedStore(dataDir, config);
  const where = display ? [] : ['--headless'];
  const program = options.program ?? installedClient;
  const { exe, main } = program ?? fromCoreFolder;
  const mode = { KRV_CONFIG_MODE: program ? '' : 'core' };
  const args = [main, '--control', ...where, '--data', dataDir, '--runtime', runtimeFile, ...(options.args ?? [])];
  const surroundings = { ...process.env, ...mode, ...(display && { DISPLAY: display }), ...env };
  const child = isWindows ? await startOnWindows(exe, args, surroundings) : spawn(exe, args, { env: surroundings });
  const client = new Client(child, dataDir);
  clients.add(client);
  return client;
}

export class Client {
  /** Resolves when the process has ended; never rejects. */
  readonly ended: Promise<Ended>;
  /** All events that the client has reported, in order. */
  readonly events: ControlEvent[] = [];
  /** Everything that the client has printed, except events and answers. */
  output = '';
  private lastId = 0;
  private readonly answers = new Map<number, (answer: ControlAnswer) => void>();
  private readonly told = new EventEmitter();

  constructor(
    private readonly child: ChildProcess,
    readonly dataDir: string,
  ) {
    let stderr = '';
    child.stderr?.on('data', (chunk: Buffer) => {
      stderr += chunk.toString();
      this.output += chunk.toString();
    });
    // The client may end while a command is written. `do` reports that.
    child.stdin?.on('error', () => undefined);
    if (child.stdout) createInterface(child.stdout).on('line', (line) => this.take(line));
    this.ended = once(child, 'close').then(([code, signal]) => {
      const end = { code: code as number | null, signal: signal as NodeJS.Signals | null, stderr };
      for (const [id, answer] of this.answers) {
        answer({ id, ok: false, error: `the client has ended (${end.code ?? end.signal}): ${stderr.slice(-2000)}` });
      }
      return end;
    });
  }

  get pid(): number {
    return this.child.pid ?? 0;
  }

  private isGone(): boolean {
    return this.child.exitCode !== null || this.child.signalCode !== null;
  }

  private take(line: string): void {
    let message: ControlAnswer | ControlEvent;
    try {
      message = JSON.parse(line) as ControlAnswer | ControlEvent;
    } catch {
      this.output += `${line}\n`;
      return;
    }
    if ('event' in message) {
      if (message.event === 'page-fault') pageFaults.push(String(message.fault));
      this.events.push(message);
      this.told.emit('event');
    } else {
      this.answers.get(message.id)?.(message);
    }
  }

  do<Name extends keyof Commands>(
    name: Name,
    ...[args, timeoutMs = 20_000]: Record<never, never> extends Commands[Name]['args']
      ? [args?: Commands[Name]['args'], timeoutMs?: number]
      : [args: Commands[Name]['args'], timeoutMs?: number]
  ): Promise<Commands[Name]['answer']> {
    const id = ++this.lastId;
    return new Promise((done, fail) => {
      const finish = (answer: ControlAnswer) => {
        clearTimeout(timer);
        this.answers.delete(id);
        if (answer.ok) done(answer.result);
        else fail(new Error(`${name}: ${answer.error}`));
      };
      const timer = setTimeout(
        () => finish({ id, ok: false, error: `no answer in ${timeoutMs} ms` }),
        timeoutMs * slowness,
      );
      this.answers.set(id, finish);
      if (this.isGone()) {
        finish({ id, ok: false, error: 'the client has ended' });
      } else {
        this.child.stdin?.write(lineOf({ id, do: name, ...args }));
      }
    });
  }

  windows = (): Promise<WindowInfo[]> => this.do('windows');

  /** Runs code in a page and returns its result. */
  run = (page: number, code: string): Promise<unknown> => this.do('run', { page, code });

  async picture(window: number, rect?: Rect): Promise<Picture> {
    return decode(Buffer.from(await this.do('picture', { window, rect }), 'base64'));
  }

  type = (page: number, text: string): Promise<unknown> => this.do('keys', { page, text });

  /** Presses keys together, such as "Ctrl+Shift+I". */
  press = (page: number, keys: string): Promise<unknown> => this.do('keys', { page, keys });

  click = (window: number, x: number, y: number): Promise<unknown> => this.do('mouse', { window, x, y });

  raise = (where: string, event: string, ...args: unknown[]): Promise<unknown> =>
    this.do('raise', { where, event, args });

  asked = (): Promise<Asked[]> => this.do('asked');

  /**
   * Calls `question` again and again until it returns something, such as a window or a text, and returns that.
   * An error counts as "not yet", since pages come and go meanwhile. If time runs out, the last one is reported.
   */
  async waitFor<T>(question: () => Promise<T> | T, timeoutMs = 30_000): Promise<NonNullable<T>> {
    const end = Date.now() + timeoutMs * slowness;
    let last: unknown;
    while (Date.now() < end && !this.isGone()) {
      try {
        last = await question();
        if (last) return last as NonNullable<T>;
      } catch (error) {
        last = error;
      }
      await once(this.told, 'event', { signal: AbortSignal.timeout(50) }).catch(() => undefined);
    }
    const reason = this.isGone() ? 'The client has ended before' : `Not within ${timeoutMs} ms`;
    throw new Error(`${reason}: ${String(question)}\nThe last answer was ${String(last)}`);
  }

  /** Other signals than the default let the client end in order. Windows has no signals: there it is told to quit. */
  kill(signal: NodeJS.Signals = 'SIGKILL'): Promise<Ended> {
    if (isWindows && signal !== 'SIGKILL') this.do('quit').catch(() => undefined);
    else this.child.kill(signal);
    return this.ended;
  }
}
