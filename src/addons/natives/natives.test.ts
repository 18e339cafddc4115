import { execFileSync } from 'node:child_process';
import { type EventEmitter, once } from 'node:events';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import WebSocket, { WebSocketServer } from 'ws';
import { onLinux } from '@test/support/systems';
import { fileUtils } from '..';
import { freeMegabytes } from './disk';
import { CrashReporter } from './crashReporter';
import { NaScs } from './longConnection';
import { WindowsSound } from './windowsSound';

onLinux('free space is what the system tells, also for folders that do not exist yet', () => {
  const [, said] = execFileSync('df', ['-BM', '--output=avail', '/dev/shm'], { encoding: 'utf8' }).split('\n');
  expect(Math.abs(freeMegabytes('/dev/shm/lessons/next') - parseInt(said))).toBeLessThan(100);
  expect(fileUtils.GetDiskList()).toEqual({ '/': { available: expect.any(Number) as number } });
});

test('an encoded playlist can be decoded again', () => {
  const filename = 'lesson.m3u8';
  const content = '#EXTM3U\n#EXTINF:10,\nhttps://static.korvani.test/课/1.ts?sign=a%20b\n';
  const encoded = fileUtils.m3u8Encode({ content, filename });
  expect(encoded).not.toContain('.ts');
  expect(fileUtils.m3u8Decode({ content: encoded, filename })).toBe(content);
  expect(() => fileUtils.m3u8Decode({ content, filename })).toThrow(filename);
});

test('an error that nobody catches leaves a record without secrets', () => {
  const rootPath = mkdtempSync(join(tmpdir(), 'crash-'));
  onTestFinished(() => rmSync(rootPath, { recursive: true }));
  const reporter = new CrashReporter();
  const params = { rootPath: join(rootPath, 'log'), logId: '../korvani_1', uid: '7' };
  expect(reporter.InitCrashRpt(params)).toBe(0);
  expect(reporter.InitCrashRpt(params)).toBe(2);
  const fail = (message: string): unknown =>
    (process as EventEmitter).emit('uncaughtExceptionMonitor', new Error(message), 'uncaughtException');
  fail('no lesson, token=abcdefgh');
  reporter.UnInitCrashRpt();
  fail('later');
  const [, ...files] = readdirSync(rootPath, { recursive: true, encoding: 'utf8' });
  expect(files).toEqual([expect.stringMatching(/^log\/korvani_1-\w+\.log$/)]);
  const lines = files.map((file) => readFileSync(join(rootPath, file), 'utf8'));
  expect(lines.map((line) => JSON.parse(line) as unknown)).toMatchObject([
    { uid: '7', error: { message: 'no lesson, token=***' } },
  ]);
});

onLinux('the sound service is asked for the default device', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'sound-'));
  const { PATH } = process.env;
  onTestFinished(() => {
    process.env.PATH = PATH;
    rmSync(folder, { recursive: true });
  });
  const asked = join(folder, 'asked');
  writeFileSync(join(folder, 'pactl'), `#!/bin/sh\necho "$@" >> ${asked}\n[ "$3" != none ]\n`, { mode: 0o755 });
  process.env.PATH = `${folder}:${PATH}`;
  expect(await fileUtils.setDefaultMic({ deviceId: '--server=x' })).toBe('success');
  expect(await fileUtils.setDefaultSpk({ deviceId: 'none' })).toContain('pactl');
  expect(readFileSync(asked, 'utf8')).toBe('-- set-default-source --server=x\n-- set-default-sink none\n');
});

test('Windows is asked through PowerShell, with what a page gives kept out of the script', async () => {
  const asked: [string, string | undefined, string | undefined][] = [];
  const answers = ['35\r\n', '', '', 'no sound'];
  const sound = new WindowsSound(async (program, args, env) => {
    asked.push([program.split('\\').at(-1)!, args.at(-1)?.split('; ').at(-1), env?.SOUND_VALUE]);
    return (
      answers.shift() ??
      'SWD\\MMDEVAPI\\{0.0.0.00000000}.{AB} 扬声器 (USB)\r\nSWD\\MMDEVAPI\\{0.0.1.00000000}.{CD} 麦克风\r\n'
    );
  });
  expect(await sound.get()).toBe(35);
  await sound.set(60);
  await sound.choose("'); calc; ('");
  expect(asked).toEqual([
    ['powershell.exe', '[Sound]::Volume()', ''],
    ['powershell.exe', '[Sound]::SetVolume($env:SOUND_VALUE)', '60'],
    ['powershell.exe', '[Sound]::Choose($env:SOUND_VALUE)', "'); calc; ('"],
  ]);
  await expect(sound.get()).rejects.toThrow('no volume');
  expect(await sound.devices()).toEqual({
    speakers: { '扬声器 (USB)': '{0.0.0.00000000}.{ab}' },
    microphones: { 麦克风: '{0.0.1.00000000}.{cd}' },
  });
});

test('the long connection opens, carries frames both ways and reports its end', async () => {
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1' });
  await once(server, 'listening');
  onTestFinished(() => server.close());
  server.on('connection', (socket, { url }) => {
    socket.on('message', (data: Buffer) => {
      socket.send(`${url} ${data.toString()} ${socket.protocol}`);
      socket.close(1000, 'done');
    });
  });
  const { port } = server.address() as { port: number };
  const told: unknown[] = [];
  const connection = new NaScs((address, subprotocol) => new WebSocket(address, subprotocol));
  connection.onConnected = () => connection.sendMessage('#9#');
  connection.onScsData = (_, frame) => told.push(frame);
  const ended = new Promise((done) => (connection.onDisConnected = (...end) => done(end)));
  const idcList = [{ wsHost: '127.0.0.1', wsPort: port }];
  connection.connect(JSON.stringify({ connSign: 'a=b', idc: { idcList } }));
  expect(await ended).toEqual([1000, 'done']);
  expect(told).toEqual(['/elive?secsign=a=b #9# push']);
});
