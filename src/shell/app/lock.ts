// Only one client can run for each data folder. It listens on a socket file in the folder "holder". Each client that
// starts first listens in a folder of its own and then renames that to "holder", which the system allows only while
// "holder" is missing or empty. If other computers have the folder as well, the claim decides between them.
import { createHash, randomBytes } from 'node:crypto';
import {
  chmodSync,
  existsSync,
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
import type { Claim } from './claim';

/** What a second client hands to the first one before it ends. */
export interface Handover {
  argv: string[];
  folder: string;
}

/** The client that has the folder, as seen by later starts. */
export interface Holder {
  heard(handover: Handover): void;
  /** While the client ends, it takes no more arguments: a later start waits for the end, and then has the folder. */
  isEnding(): boolean;
}

/** The longest path of a socket, in bytes, that all systems accept. Longer ones are cut without an error. */
const LONGEST_PATH = 100;

/** How often to try. A try fails only if the holder ends at that moment. */
const ROUNDS = 10;

const ENDING = 'ending\n';

/** This process's socket files. They are removed at its end, since programs that copy folders stumble over them. */
const held: string[] = [];
process.once('exit', () => held.forEach((file) => rmSync(file, { force: true })));

const codeOf = (error: unknown): string => (error as NodeJS.ErrnoException).code ?? '';

/**
 * Calls `use` with a name for the socket that is short enough. For a long path this process changes to the socket's
 * folder during the call, which is enough because binding and connecting happen within it.
 */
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

function listen(path: string, holder: Holder): Promise<Server> {
  const server = createServer((socket) => {
    let text = '';
    socket.setEncoding('utf8');
    socket.on('error', () => {});
    socket.on('data', (part: string) => {
      text += part;
      if (text.length > 1_000_000) return socket.destroy();
      if (!text.endsWith('\n')) return;
      // This connection closes with the process.
      if (holder.isEnding()) return void socket.write(ENDING);
      socket.end('taken\n');
      try {
        holder.heard(JSON.parse(text) as Handover);
      } catch {
        // The text does not come from a client.
      }
    });
  });
  server.unref();
  return new Promise((done, fail) => {
    server.once('error', fail);
    atSocket(path, (name) => server.listen(name, () => done(server)));
  });
}

/** Sends the arguments to the client at this socket. Returns "dead" only if it is certain that nobody listens there. */
function handOver(path: string, handover: Handover): Promise<'taken' | 'dead' | 'broken'> {
  return new Promise((done) => {
    const socket = atSocket(path, (name) => connect(name, () => socket.write(`${JSON.stringify(handover)}\n`)));
    const taken = (): void => {
      done('taken');
      socket.destroy();
    };
    socket.once('data', (answer) => {
      if (String(answer) === ENDING) socket.setTimeout(0);
      else taken();
    });
    // A busy holder reads the arguments later.
    socket.setTimeout(5000, taken);
    socket.on('error', (error) =>
      done(['ECONNREFUSED', 'ENOENT', 'ENOTSOCK'].includes(codeOf(error)) ? 'dead' : 'broken'),
    );
    socket.once('close', () => done('broken'));
  });
}

/** Makes the folder, or makes sure that an existing one belongs to this account and is closed to all others. */
function makePrivate(folder: string): void {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const found = lstatSync(folder);
  if (!found.isDirectory() || found.uid !== process.getuid?.()) {
    throw new Error(`"${folder}" is no folder of this account: remove it and start again.`);
  }
  if ((found.mode & 0o077) === 0) return;
  chmodSync(folder, 0o700);
  // Other accounts may have put sockets there before.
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

/** Hands the arguments to the client that has the folder. Returns false if no client listens there. */
async function isHeard(holder: string, mine: Handover, mayRemove: boolean): Promise<boolean> {
  for (const other of existsSync(holder) ? readdirSync(holder) : []) {
    const outcome = await handOver(join(holder, other), mine);
    if (outcome === 'taken') return true;
    if (outcome === 'dead' && mayRemove) rmSync(join(holder, other), { force: true });
  }
  return false;
}

async function takeSocketFile(folder: string, mine: Handover, self: Holder, claim: Claim): Promise<Server | null> {
  makePrivate(folder);
  // No name is used twice. So removing a socket that was found dead can never hit a living one.
  const name = randomBytes(8).toString('hex');
  const [own, holder] = [join(folder, name), join(folder, 'holder')];
  mkdirSync(own, { mode: 0o700 });
  const server = await listen(join(own, name), self);
  try {
    // The sockets of other computers seem to be dead, too. They may only be removed once this computer has the claim.
    if (!(await isHeard(holder, mine, false))) {
      await claim.take();
      for (let round = 0; round < ROUNDS; round++) {
        if (moveIn(own, holder)) {
          held.push(join(holder, name));
          return server;
        }
        if (await isHeard(holder, mine, true)) break;
      }
    }
  } catch (error) {
    leave(server, own);
    throw error;
  }
  leave(server, own);
  return null;
}

function leave(server: Server, own: string): void {
  server.close();
  rmSync(own, { recursive: true, force: true });
}

/** On Windows the same folder can be written in upper or lower case. This returns the spelling on the disk. */
function spellingOnDisk(folder: string): string {
  try {
    return realpathSync.native(folder);
  } catch {
    // Some drives cannot tell their spelling.
    return folder;
  }
}

/** Windows has named pipes instead of socket files. The pipe's name comes from a secret in the data folder. */
async function takePipe(folder: string, mine: Handover, self: Holder): Promise<Server | null> {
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
      return await listen(pipe, self);
    } catch (error) {
      if (codeOf(error) !== 'EADDRINUSE') throw error;
    }
    if ((await handOver(pipe, mine)) === 'taken') break;
  }
  return null;
}

/**
 * Takes the data folder. If another client has it, that one gets this process's arguments, and the result is null. Fails if
 * that client runs on another computer.
 */
export async function takeLock(folder: string, mine: Handover, self: Holder, claim: Claim): Promise<Server | null> {
  const server =
    process.platform === 'win32'
      ? await takePipe(folder, mine, self)
      : await takeSocketFile(join(folder, 'instance'), mine, self, claim);
  // A client that has just ended has removed its claim.
  if (server) await claim.take();
  return server;
}
