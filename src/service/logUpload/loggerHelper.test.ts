import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, relative } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { fromBufferPromise } from 'yauzl';
import { BackgroundFile } from '@/logger/backgroundFile';
import { LogBook } from '@/logger/logBook';
import { LogFile } from '@/logger/logFile';
import { logState } from '@/logger/state';
import { EventName, EventRegister } from '@/utils/events';
import { LoggerHelper } from './loggerHelper';
import type { UploadClient } from './uploadForm';

const DAY = 86_400_000;
let root: string;
let log: string;
let upload: string;
let uid: number | undefined;
let answers: { status: number; data: string }[];
let sent: { names: string[]; fields: Record<string, string>; files: Record<string, string> }[];
let lines: string[];
let clockConfirmed: Promise<void>;

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'upload-'));
  log = join(root, 'log');
  upload = join(root, 'uploadlog');
  uid = 42;
  answers = [];
  sent = [];
  lines = [];
  clockConfirmed = Promise.resolve();
  vi.spyOn(console, 'log').mockImplementation((...args: unknown[]) => void lines.push(args.map(String).join(' ')));
});
afterEach(() => {
  vi.restoreAllMocks();
  rmSync(root, { recursive: true });
});

/** Archives are packed in a thread, which takes a while to start. */
const eventually = (check: () => void): Promise<void> => vi.waitFor(check, { timeout: 10_000 });

const filesIn = (folder: string): string[] =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => relative(folder, join(parentPath, name)))
    .sort();

/** Writes a file that was changed some days ago. */
function put(path: string, text: string, days = 1): void {
  mkdirSync(join(root, path, '..'), { recursive: true });
  writeFileSync(join(root, path), text);
  const time = new Date(Date.now() - days * DAY);
  utimesSync(join(root, path), time, time);
}

async function unpack(archive: Buffer): Promise<Record<string, string>> {
  const files: Record<string, string> = {};
  const zip = await fromBufferPromise(archive);
  for await (const entry of zip.eachEntry()) {
    files[entry.fileName] = (await buffer(await zip.openReadStreamPromise(entry))).toString();
  }
  return files;
}

/** Gives the answers in their order, and success after the last one. Keeps what it has received. */
const client: UploadClient = {
  async _request(_url, { headers, body: sentBody }) {
    const body = await buffer(sentBody);
    expect(headers['content-length']).toBe(String(body.length));
    const boundary = `--${headers['content-type'].split('boundary=')[1]}`;
    const parts = body.toString('latin1').split(boundary).slice(1, -1);
    const fields = parts.map((part) => {
      const end = part.indexOf('\r\n\r\n');
      return [/name="(\w+)"/.exec(part)![1], part.slice(end + 4, -2)] as const;
    });
    const archive = Buffer.from(fields[0][1], 'latin1');
    sent.push({
      names: fields.map(([name]) => name),
      fields: Object.fromEntries(fields.slice(1)),
      files: await unpack(archive),
    });
    const { status, data } = answers.shift() ?? { status: 200, data: '{"errNo":0}' };
    return { status, data: Buffer.from(data) };
  },
};

function helper(isDev = false): LoggerHelper {
  const made = new LoggerHelper({
    logFolder: log,
    uploadFolder: upload,
    storeFile: join(root, 'config.json'),
    folders: [join(log, 'krvsdk')],
    isDev,
    appOs: 'win',
    userId: () => uid,
    sleep: () => Promise.resolve(),
    clockConfirmed,
  });
  made.urlLibRequestInstance = client;
  return made;
}

async function start({ isDev = false, run = 'now' } = {}): Promise<LoggerHelper> {
  const made = helper(isDev);
  made._removeLogFileList();
  put(`log/${run}-simple.log`, 'this run', -1);
  await made._bootstrap();
  return made;
}

describe('at start', () => {
  it('sends the logs of earlier runs once the home page is there, and removes them', async () => {
    put('log/a-simple.log', 'a');
    put('log/old-http.log', 'old', 30);
    put('log/krvsdk/player.log', 'player');
    put('log/krvsdk/open.log', 'first line');
    put('log/crashlog/crash.unsent.log', 'crash');
    await start();
    expect(sent).toEqual([]);
    // The player of this run writes a new file beside the old one.
    put('log/krvsdk/new.log', 'new', -1);
    put('log/krvsdk/open.log', 'first line, last line', -1);
    // Another pupil of the family signs in.
    uid = 43;
    EventRegister.EmitEvent(EventName.MainWindowReady);
    EventRegister.EmitEvent(EventName.MainWindowReady);
    await eventually(() => expect(readdirSync(upload)).toEqual([]));
    expect(filesIn(log)).toEqual(['crashlog/crash.unsent.log', 'krvsdk/new.log', 'krvsdk/open.log', 'now-simple.log']);
    expect(sent).toHaveLength(1);
    expect(sent[0]).toMatchObject({
      names: ['upload', 'source', 'type', 'logId', 'uid'],
      fields: { source: 'win', type: 'win', uid: '42' },
      files: { 'a-simple.log': 'a', 'old-http.log': 'old', 'krvsdk/player.log': 'player' },
    });
    expect(sent[0].fields.logId).toMatch(/^\d{4}-\d\d-\d\d-\d{6}$/);
  });

  it('keeps them through failed starts, and later sends each archive again under its id', async () => {
    put('log/1-simple.log', 'a');
    answers.push({ status: 200, data: '{"errNo":1}' }, { status: 502, data: '<html>' });
    await start({ run: '2' });
    EventRegister.EmitEvent(EventName.MainWindowReady);
    await eventually(() => expect(lines.join()).toContain('日志上传失败 errNo: 1'));
    // Another run has ended while it packed its archive.
    put('uploadlog/2026-03-05-140709-bootstrape/2-simple.log', 'b');
    put('uploadlog/2026-03-05-140709-bootstrape.zip.temp-1-1', 'PK');
    await start({ run: '3' });
    EventRegister.EmitEvent(EventName.MainWindowReady);
    await eventually(() => expect(lines.join()).toContain('日志文件压缩错误'));
    expect(filesIn(log)).toEqual(['1-simple.log', '2-simple.log', '3-simple.log']);

    await start();
    EventRegister.EmitEvent(EventName.MainWindowReady);
    await eventually(() => expect(readdirSync(upload)).toEqual([]));
    expect(filesIn(log)).toEqual(['now-simple.log']);
    const names = sent.slice(0, 3).map(({ files }) => Object.keys(files));
    expect(names).toEqual([['1-simple.log'], ['2-simple.log'], ['3-simple.log']]);
    expect(sent.slice(3)).toEqual(expect.arrayContaining(sent.slice(0, 2)));
  });

  it('sends nothing in a development run, and keeps its earlier logs', async () => {
    put('log/a-simple.log', 'a');
    put('log/old-simple.log', 'old', 9);
    const made = await start({ isDev: true });
    EventRegister.EmitEvent(EventName.MainWindowReady);
    await made._action();
    expect(sent.map(({ fields }) => fields.logId)).toHaveLength(1);
    await eventually(() => expect(filesIn(log)).toEqual(['a-simple.log', 'now-simple.log']));
  });

  it('keeps only the latest thousand logs as long as nobody knows whether the clock is right', async () => {
    clockConfirmed = new Promise(() => {});
    for (let age = 1; age <= 1000; age++) put(`log/${age}.log`, '', age);
    put('log/krvsdk/media.log', '', 1001);
    utimesSync(join(log, 'krvsdk'), 0, 0);
    await start({ isDev: true });
    const left = filesIn(log);
    expect([left.length, left.includes('997.log'), left.includes('1000.log')]).toEqual([1000, true, false]);
    expect(readdirSync(log)).toContain('krvsdk');
  });

  it('removes what has not changed for eight days, but only once the clock is known to be right', async () => {
    uid = undefined;
    let confirm!: () => void;
    clockConfirmed = new Promise((done) => (confirm = done));
    put('log/8.log', '', 8.001);
    put('log/7.log', '', 7.99);
    put('uploadlog/8-bootstrape/a.log', '', 9);
    put('uploadlog/8-bootstrape.zip', '', 9);
    put('log/crashlog/a.log', '', 1);
    for (const folder of ['uploadlog/8-bootstrape', 'log/crashlog']) {
      const time = new Date(Date.now() - 9 * DAY);
      utimesSync(join(root, folder), time, time);
    }
    await start();
    expect(readdirSync(log)).toContain('8.log');
    expect(readdirSync(upload)).toHaveLength(2);
    confirm();
    await eventually(() => expect(readdirSync(upload)).toEqual([]));
    await eventually(() => expect(readdirSync(log)).toEqual(['7.log', 'crashlog', 'krvsdk', 'now-simple.log']));
    expect(lines.join()).toContain('用户uid不存在');
  });
});

describe('when a class ends', () => {
  it('sends all logs and what support needs of the store', async () => {
    const store = {
      appInfo: { uid: 42, tel: '13812345678' },
      LocalCommonData_lessonId: 7001,
      LocalCommonData_userList: '[{"name":"小满"}]',
      win_student_userInfo: { type: 'writefile', name: 'win_student_userInfo', data: '{"birthday":"2017-05-21"}' },
    };
    writeFileSync(join(root, 'config.json'), JSON.stringify(store));
    const made = await start();
    await Promise.all([made._action(), made._action()]);
    expect(sent).toHaveLength(2);
    expect(sent[0].fields.logId).not.toBe(sent[1].fields.logId);
    expect(sent[0].files['now-simple.log']).toBe('this run');
    expect(JSON.parse(sent[0].files['config.json'])).toEqual({
      appInfo: { uid: 42, tel: '***' },
      LocalCommonData_lessonId: 7001,
    });
    expect(readFileSync(join(log, 'now-simple.log'), 'utf8')).toBe('this run');
    expect(readdirSync(upload)).toEqual([]);
  });

  it('sends the last lines too, which were still on their way to the files', async () => {
    const made = await start();
    const [simple, http] = ['simple.log', 'http.log'].map((name) => new BackgroundFile(join(log, name)));
    logState.book = new LogBook({ threshold: 'INFO', files: { simple, http, fe: new LogFile(join(log, 'fe.log')) } });
    onTestFinished(() => void delete logState.book);
    simple.append('last');
    http.append('last');
    await made._action();
    expect(sent[0].files).toMatchObject({ 'simple.log': 'last', 'http.log': 'last' });
  });

  it('sends them even if a folder could not be made at the start', async () => {
    put('log/a-simple.log', 'a');
    writeFileSync(upload, 'in the way');
    const made = helper();
    made._removeLogFileList();
    await expect(made._bootstrap()).rejects.toThrow('EEXIST');
    rmSync(upload);
    await made._action();
    expect(sent[0].files).toMatchObject({ 'a-simple.log': 'a' });
  });

  it('keeps a refused archive, which can be sent later under its own id, whoever is signed in then', async () => {
    answers.push({ status: 200, data: '{"errNo":1}' });
    const made = await start();
    await made._action();
    expect(lines.join()).toContain('日志上传失败 errNo: 1');
    uid = 43;
    // A former version of the client has left an archive like this.
    const folder = readdirSync(upload).find((name) => name.endsWith('exitClassRoom'))!;
    put(`uploadlog/${folder}/config.json`, '{"win_student_userInfo":"小满"}');
    await made._historyUpload();
    expect(sent[1]).toEqual({ ...sent[0], files: { ...sent[0].files, 'config.json': '{}' } });
    expect(readdirSync(upload)).toEqual([]);
  });
});
