import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmod, chown, mkdir, mkdtemp, readFile, readdir, rm, stat, symlink } from 'node:fs/promises';
import { createServer, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { describe, expect, onTestFinished, test } from 'vitest';
import { notOnWindows } from '@test/support/systems';
import { Claim } from './claim';
import { takeLock } from './lock';

const NOBODY = 65534;
const isLinuxRoot = process.platform === 'linux' && process.getuid?.() === 0;

/** A data folder that every account may enter. */
async function dataFolder(below = ''): Promise<string> {
  const root = await mkdtemp(join(tmpdir(), 'lock-'));
  onTestFinished(() => rm(root, { recursive: true, force: true }));
  await chmod(root, 0o755);
  await mkdir(join(root, below), { recursive: true });
  return join(root, below);
}

async function start(folder: string, argument = '', isEnding = false) {
  const heard: string[] = [];
  const server = await takeLock(
    folder,
    { argv: [argument], folder: '' },
    { heard: ({ argv }) => heard.push(...argv), isEnding: () => isEnding },
    new Claim(folder, 'room-01', folder),
  );
  onTestFinished(() => void server?.close());
  return { server, heard, argument };
}

describe('the place of a data folder', () => {
  notOnWindows.each([
    ['a plain', ''],
    ['a very long', join('课堂'.repeat(40), 'x'.repeat(200))],
  ])('of starts at once in %s folder one wins and hears the others, over a dead socket too', async (_, below) => {
    const folder = await dataFolder(below);
    const working = process.cwd();
    for (let turn = 0; turn < 3; turn++) {
      const starts = await Promise.all([...'abcdef'].map((argument) => start(folder, argument)));
      const winners = starts.filter(({ server }) => server);
      expect(winners).toHaveLength(1);
      const [{ server, heard, argument }] = winners;
      expect([...heard, argument].sort().join('')).toBe('abcdef');
      // The socket's file stays, as after a killed client.
      await once(server!.close(), 'close');
      expect(await readdir(join(folder, 'instance'), { recursive: true })).toHaveLength(2);
    }
    expect(process.cwd()).toBe(working);
    // Folders that differ only beyond the longest path of a socket do not meet.
    await mkdir(`${folder}/other`);
    for (const one of [folder, `${folder}/other`]) expect((await start(one)).server).not.toBeNull();
  });

  notOnWindows('a start that meets an ending client waits for its end, and then has the folder', async () => {
    const folder = await dataFolder();
    const ending = await start(folder, '', true);
    const next = start(folder, 'x');
    const [connection] = (await once(ending.server!, 'connection')) as [Socket];
    ending.server!.close();
    // The answer, after which a process would end.
    await expect.poll(() => connection.bytesWritten).toBeGreaterThan(0);
    connection.destroy();
    expect((await next).server).not.toBeNull();
    expect(ending.heard).toEqual([]);
  });

  notOnWindows('a folder that stood open is closed, and who listened in it hears nothing', async () => {
    const folder = await dataFolder();
    await mkdir(join(folder, 'instance/holder'), { recursive: true });
    await chmod(join(folder, 'instance'), 0o777);
    const spy = createServer((socket) => socket.end('taken\n')).listen(join(folder, 'instance/holder/spy'));
    onTestFinished(() => void spy.close());
    expect((await start(folder)).server).not.toBeNull();
    expect((await stat(join(folder, 'instance'))).mode & 0o777).toBe(0o700);
  });

  notOnWindows('a link is not taken for the folder', async () => {
    const folder = await dataFolder();
    await symlink(await dataFolder(), join(folder, 'instance'));
    await expect(start(folder)).rejects.toThrow('no folder of this account');
  });

  test.skipIf(!isLinuxRoot)('a folder that another account has made is refused', async () => {
    const folder = await dataFolder();
    await mkdir(join(folder, 'instance'), { mode: 0o700 });
    await chown(join(folder, 'instance'), NOBODY, NOBODY);
    await expect(start(folder)).rejects.toThrow('no folder of this account');
  });

  test.skipIf(!isLinuxRoot)('another account cannot speak to the holder', async () => {
    const folder = await dataFolder();
    const { server, heard } = await start(folder);
    // Every account can read the names of sockets. The file has another path by now.
    const bound = server!.address() as string;
    expect(await readFile('/proc/net/unix', 'utf8')).toContain(bound.replace('\0', ''));
    const files = await readdir(folder, { recursive: true });
    const speak = `for (const path of JSON.parse(process.argv[1])) {
      net.connect({ path }).on('error', ({ code }) => console.log(code)).resume().end('{"argv":["forged"]}\\n');
    }`;
    const paths = JSON.stringify([bound, ...files.map((file) => join(folder, file))]);
    // That account may not be allowed to enter the folder of Node.js.
    const child = spawn('/proc/self/exe', ['-e', speak, paths], { uid: NOBODY, gid: NOBODY, cwd: folder });
    const said = (await child.stdout.toArray()).join('');
    expect(heard).toEqual([]);
    expect(new Set(said.trim().split('\n'))).toEqual(new Set(['EACCES']));
  });
});
