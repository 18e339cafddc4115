// One client for each data folder. The holder listens on a socket file in the folder "holder"; whoever wants the place
// listens in a folder of its own and renames that to "holder", which the system grants only while there is nothing in it.
import { createHash, randomBytes } from 'node:crypto';
import {
  chmodSync,
  lstatSync,
  mkdirSync,
  readFileSync,
  readdirSync,
  realpathSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { connect, createServer } from 'node:net';
import type { Server } from 'node:net';
import { basename, dirname, join } from 'node:path';

/** What a later instance hands over before it ends. */
export interface Handover {
  argv: string[];
  folder: string;
}

type Heard = (handover: Handover) => void;

/** Bytes of a socket's path that all systems take; what is longer is cut without a word. */
const LONGEST_PATH = 100;

/** A round is lost only to a holder that ends at that moment. */
const ROUNDS = 10;

/** The socket files of this process go with it: programs that copy folders stumble over them. */
const held: string[] = [];
process.once('exit', () => held.forEach((file) => rmSync(file, { force: true })));

const codeOf = (error: unknown): string => (error as NodeJS.ErrnoException).code ?? '';

/** Binding and connecting happen within their call: for that long a deep socket is named from its own folder. */
function atSocket<T>(path: string, use: (name: string) => T): T {
  if (process.platform === 'win32' || Buffer.byteLength(path) <= LONGEST_PATH) return use(path);
  const before = process.cwd();
  process.chdir(dirname(path));
  try {
    return use(`./${basename(path)}`);
  } finally {
    process.chdir(before);
  }
}

function listen(path: string, heard: Heard): Promise<Server> {
  const server = createServer((socket) => {
    let text = '';
    socket.setEncoding('utf8');
    socket.on('error', () => {});
    socket.on('data', (part: string) => {
      text += part;
      if (text.length > 1_000_000) return socket.destroy();
      if (!text.endsWith('\n')) return;
      socket.end('taken\n');
      try {
        heard(JSON.parse(text) as Handover);
      } catch {
        // Not one of ours.
      }
    });
  });
  server.unref();
  return new Promise((done, fail) => {
    server.once('error', fail);
    atSocket(path, (name) => server.listen(name, () => done(server)));
  });
}

/** "Dead" only when it is certain that nobody listens there. */
function handOver(path: string, handover: Handover): Promise<'taken' | 'dead' | 'broken'> {
  return new Promise((done) => {
    const socket = atSocket(path, (name) => connect(name, () => socket.write(`${JSON.stringify(handover)}\n`)));
    const taken = (): void => {
      done('taken');
      socket.destroy();
    };
    socket.once('data', taken);
    // A holder that is busy reads it later.
    socket.setTimeout(5000, taken);
    socket.on('error', (error) =>
      done(['ECONNREFUSED', 'ENOENT', 'ENOTSOCK'].includes(codeOf(error)) ? 'dead' : 'broken'),
    );
    socket.once('close', () => done('broken'));
  });
}

/** Makes the folder, or sees to it that the one that is there is this account's alone. */
function makePrivate(folder: string): void {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const found = lstatSync(folder);
  if (!found.isDirectory() || found.uid !== process.getuid?.()) {
    throw new Error(`"${folder}" is no folder of this account: remove it and start again.`);
  }
  if ((found.mode & 0o077) === 0) return;
  chmodSync(folder, 0o700);
  // Anybody may have put a socket there.
  for (const name of readdirSync(folder)) rmSync(join(folder, name), { recursive: true, force: true });
}

function moveIn(own: string, holder: string): boolean {
  try {
    renameSync(own, holder);
    return true;
  } catch (error) {
    if (['ENOTEMPTY', 'EEXIST'].includes(codeOf(error))) return false;
    throw error;
  }
}

async function takeSocketFile(folder: string, mine: Handover, heard: Heard): Promise<Server | null> {
  makePrivate(folder);
  // No name is used twice, so a socket that was found dead can be removed without ever hitting a living one.
  const name = randomBytes(8).toString('hex');
  const [own, holder] = [join(folder, name), join(folder, 'holder')];
  mkdirSync(own, { mode: 0o700 });
  const server = await listen(join(own, name), heard);
  let outcome = '';
  for (let round = 0; round < ROUNDS && outcome !== 'taken'; round++) {
    if (moveIn(own, holder)) {
      held.push(join(holder, name));
      return server;
    }
    for (const other of readdirSync(holder)) {
      outcome = await handOver(join(holder, other), mine);
      if (outcome === 'taken') break;
      if (outcome === 'dead') rmSync(join(holder, other), { force: true });
    }
  }
  server.close();
  rmSync(own, { recursive: true, force: true });
  return null;
}

/** People write folders of Windows in upper or lower case, as they like. The disk knows one spelling. */
function spellingOnDisk(folder: string): string {
  try {
    return realpathSync.native(folder);
  } catch {
    // Some drives cannot tell it.
    return folder;
  }
}

/** Windows has pipes in place of socket files. The name comes from a secret that lies in the data folder. */
async function takePipe(folder: string, mine: Handover, heard: Heard): Promise<Server | null> {
  const file = join(folder, 'instance.key');
  try {
    writeFileSync(file, randomBytes(16).toString('hex'), { flag: 'wx' });
  } catch (error) {
    if (codeOf(error) !== 'EEXIST') throw error;
  }
  const name = createHash('sha256')
    .update(spellingOnDisk(folder))
    .update(readFileSync(file))
    .digest('hex')
    .slice(0, 32);
  const pipe = `\\\\.\\pipe\\client-${name}`;
  for (let round = 0; round < ROUNDS; round++) {
    try {
      return await listen(pipe, heard);
    } catch (error) {
      if (codeOf(error) !== 'EADDRINUSE') throw error;
    }
    if ((await handOver(pipe, mine)) === 'taken') break;
  }
  return null;
}

/**
 * Takes the one place that each data folder has. When it is taken, the holder gets this process's arguments and the
 * answer is null.
 */
export function takeLock(folder: string, mine: Handover, heard: Heard): Promise<Server | null> {
  return process.platform === 'win32'
    ? takePipe(folder, mine, heard)
    : takeSocketFile(join(folder, 'instance'), mine, heard);
}
