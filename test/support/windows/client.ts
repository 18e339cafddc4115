// Starts the Windows client under Wine, and runs its browser on this system. The client's end of that is in inside.cjs.
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { type AddressInfo, createServer, type Server, type Socket } from 'node:net';
import { join, resolve } from 'node:path';
import { createInterface } from 'node:readline';
import { PassThrough } from 'node:stream';
import { findBrowser } from '@/shell/browser/find';
import type { Installed } from '../../../tools/package.mjs';
import { programIn } from './program';

/** Whether the roads run with the Windows client. */
export const isWindows = process.env.ROADS_ON === 'windows';

/** How many times as long everything may take. Wine is slow to start programs, most of all on a busy machine. */
export const slowness = isWindows ? 3 : 1;

/** `wine.mjs` puts this program there. */
export const windowsNode = programIn(process.env.WINEPREFIX ?? '');

/** The client that was installed under Wine, if the roads are to run an installed one. */
export const installedClient = process.env.WINDOWS_CLIENT
  ? (JSON.parse(process.env.WINDOWS_CLIENT) as Installed)
  : undefined;

/** Wine shows the whole file system as the drive Z, and a folder of its own as C. */
const windowsPath = (path: string): string => `Z:${resolve(path).replaceAll('/', '\\')}`;
const drives: Record<string, string> = { Z: '', C: join(process.env.WINEPREFIX ?? '', 'drive_c') };
const localPaths = (text: string): string =>
  text.replace(/\b([CZ]):(\\[^"]*)/g, (_, drive: string, path: string) => drives[drive] + path.replaceAll('\\', '/'));

const isPath = (text: string): boolean => text.startsWith('/');
const windowsPaths = (text: string): string => (isPath(text) ? windowsPath(text) : text);

/**
 * Gives the browser the socket in the places where it expects the client's pipes, so that both talk directly.
 * Also imitates the lock of a browser for Windows, which is a file in the profile that nobody can delete while the
 * browser runs. Here it is a link to a folder that exists as long as the process.
 */
const START = 'ln -sfn /proc/$$/fd "$LOCK"; exec "$0" "$@" 3<&0 4>&1 </dev/null >/dev/null';
const lockFile = (args: readonly string[]): string =>
  join(args.find((one) => one.startsWith('--user-data-dir='))?.split('=')[1] ?? '', 'lockfile');

interface Order {
  args?: string[];
  env?: Record<string, string>;
  /** The ports from which the client has connected, for commands and answers, and for the browser's error output. */
  streams?: number[];
  signal?: NodeJS.Signals;
}

async function listen(server: Server): Promise<number> {
  await once(server.unref().listen(0, '127.0.0.1'), 'listening');
  return (server.address() as AddressInfo).port;
}

/** The running browsers, each with the bridge of its client. They are no children of the client's process. */
const browsers = new Map<ChildProcess, Bridge>();

/** Starts browsers for one client. */
class Bridge {
  client = 0;
  private readonly orders = createServer((socket) => this.serve(socket));
  /** Nothing is read from these connections here. The browsers get them as they are. */
  private readonly streams = createServer({ pauseOnConnect: true, noDelay: true }, (socket) => {
    socket.on('error', () => undefined);
    this.waiting.set(socket.remotePort!, socket);
  });
  private readonly waiting = new Map<number, Socket>();

  /** What the client reads as its input. */
  readonly input = new PassThrough();
  private readonly inputs = createServer((socket) => {
    // The client may end while a command is on its way.
    socket.on('error', () => undefined);
    this.input.pipe(socket);
  });

  constructor(
    private readonly browser: string,
    private readonly env: NodeJS.ProcessEnv,
  ) {}

  /** Only a client that reads commands gets an input. Its socket would keep other programs from ending. */
  async open(hasInput: boolean) {
    const [orders, streams, input] = await Promise.all([this.orders, this.streams, this.inputs].map(listen));
    const own = { BRIDGE_ORDERS: `${orders}`, BRIDGE_STREAMS: `${streams}` };
    return hasInput ? { ...own, BRIDGE_INPUT: `${input}` } : own;
  }

  private async stream(port: number): Promise<Socket> {
    while (!this.waiting.has(port)) await once(this.streams, 'connection');
    const socket = this.waiting.get(port)!;
    this.waiting.delete(port);
    return socket;
  }

  private serve(socket: Socket): void {
    let browser: ChildProcess | undefined;
    socket.on('error', () => undefined);
    // As on Windows, the browser ends with the client, even if the client is killed.
    socket.on('close', () => browser?.kill('SIGKILL'));
    createInterface(socket).on('line', (line) => {
      const { streams, signal, args = [], env } = JSON.parse(line) as Order;
      if (signal) browser?.kill(signal);
      if (!streams) return;
      void Promise.all(streams.map((port) => this.stream(port))).then(([pipe, errors]) => {
        browser = this.start(args.map(localPaths), env, pipe, errors);
        browser.on('exit', (...end) => socket.end(`${JSON.stringify(end)}\n`));
      });
    });
  }

  private start(args: string[], env: Order['env'] = {}, pipe: Socket, errors: Socket): ChildProcess {
    // The client passes these options for root itself, but not on Windows, which has no such user.
    const forRoot = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : [];
    const own = Object.entries(env).map(([name, value]) => [name, localPaths(value)] as const);
    const browser = spawn('sh', ['-c', START, this.browser, ...args, ...forRoot], {
      stdio: [pipe, pipe, errors],
      env: { ...this.env, ...Object.fromEntries(own), LOCK: lockFile(args) },
      detached: true,
    });
    for (const socket of [pipe, errors]) socket.destroy();
    browsers.set(browser, this);
    browser.on('exit', () => browsers.delete(browser));
    return browser;
  }
}

/** Does for the Windows client what `spawn` does for the client of this system. */
export async function startOnWindows(exe: string, args: string[], env: NodeJS.ProcessEnv): Promise<ChildProcess> {
  const { path: browser, version } = findBrowser(env.CLIENT_BROWSER);
  const bridge = new Bridge(browser, env);
  const inside = join(import.meta.dirname, 'inside.cjs').replaceAll('\\', '/');
  const child = spawn('wine', [exe, ...args.map(windowsPaths)], {
    env: {
      ...env,
      ...(await bridge.open(args.includes('--control'))),
      // Wine itself ends a program after some faults, and would not say why.
      WINEDEBUG: '-all,err+seh,err+virtual',
      // This also reaches a client that restarts itself.
      NODE_OPTIONS: `--require "Z:${inside}"`,
      BRIDGE_VERSION: version,
      CLIENT_BROWSER: windowsPath(browser),
    },
  });
  bridge.client = child.pid ?? 0;
  child.stdin.end();
  child.stdin = bridge.input;
  // Under Wine, each program that the client starts inherits its output, and some of them outlive the client.
  const letGo = (): void => [child.stdout, child.stderr].forEach((output) => output.destroy());
  child.once('exit', () => setTimeout(() => setImmediate(letGo), 300));
  return child;
}

export const browsersOf = (client: number): number[] =>
  [...browsers].flatMap(([{ pid }, bridge]) => (bridge.client === client && pid ? [pid] : []));
