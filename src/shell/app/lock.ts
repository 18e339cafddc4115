import { createHash, randomBytes } from 'node:crypto';
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import type { Server } from 'node:net';
import { join } from 'node:path';

/** What a later instance hands over before it ends. */
export interface Handover {
  argv: string[];
  folder: string;
}

/** A secret of the data folder: who cannot read the folder cannot name the socket. */
function secretOf(folder: string): string {
  const file = join(folder, 'instance.key');
  mkdirSync(folder, { recursive: true });
  try {
    writeFileSync(file, randomBytes(16).toString('hex'), { flag: 'wx', mode: 0o600 });
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
  }
  return readFileSync(file, 'utf8');
}

/** The system itself frees this name when the process ends, so that no crash leaves a lock behind. */
function addressOf(folder: string): string {
  const name = `client-${createHash('sha256').update(folder).update(secretOf(folder)).digest('hex').slice(0, 32)}`;
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`;
  if (process.platform === 'linux') return `\0${name}`;
  return join('/tmp', name);
}

function listen(address: string, heard: (handover: Handover) => void): Promise<Server | null> {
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
    server.once('error', (error: NodeJS.ErrnoException) => (error.code === 'EADDRINUSE' ? done(null) : fail(error)));
    server.listen(address, () => done(server));
  });
}

function handOver(address: string, handover: Handover): Promise<boolean> {
  return new Promise((done) => {
    const socket = connect(address, () => socket.write(`${JSON.stringify(handover)}\n`));
    socket.once('data', () => {
      socket.end();
      done(true);
    });
    socket.once('error', () => done(false));
    socket.setTimeout(5000, () => {
      socket.destroy();
      done(false);
    });
  });
}

/**
 * Takes the one place that each data folder has. When it is taken, the holder gets this process's arguments and the
 * answer is null.
 */
export async function takeLock(
  folder: string,
  mine: Handover,
  heard: (handover: Handover) => void,
): Promise<Server | null> {
  const address = addressOf(folder);
  for (let round = 0; round < 5; round++) {
    const server = await listen(address, heard);
    if (server) return server;
    if (await handOver(address, mine)) return null;
    // Nobody answers behind the name: the holder has just ended, or its file was left over.
    if (address.startsWith('/')) rmSync(address, { force: true });
  }
  return null;
}
