/*
 * Writes its test files and publishes two packages while the module loads, then lists the requests
 * that read, save, delete, open, run, upload and download files. Since many replies say little or
 * come before the work is done, most of the proof is in the "shows" functions, which look at the
 * disk or the client's store. Some rows build on earlier ones: EV2DeletePic removes the picture
 * that EV2SaveImg wrote, and EV2GetFeedbackData asks about course 5, for which EV2DownloadTheme
 * fetched the skin.
 */
import { existsSync, mkdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect } from 'vitest';
import { publish } from '@school/services/packages';
import { clientPath, shell, testPath, wineLacks, writing } from '@test/support/clientSystem';
import { localFolder } from '@test/support/home';
import { folder } from '../cases/surroundings';
import { among, type Around, aText, raw, fails, having, matching, nothing, ok, quiet, type Rows } from './rows';

const inFolder = (...names: string[]): string => join(folder, ...names);
/**
 * Gives a check to run later. It polls because a started program may write after the answer, and a
 * file that is still absent only leads to another try. The trim drops the line end that echo adds.
 */
const holds = (path: string, text: string) => () => expect.poll(() => readFileSync(path, 'utf8').trim()).toBe(text);

/**
 * The names and the variables must stay in the same order. The picture is only named here;
 * EV2SaveImg creates it.
 */
const [words, picture, script, parent] = ['words.txt', 'saved/mine.png', 'program', 'parent'].map((name) =>
  inFolder(name),
);
// Two characters of three bytes each in UTF-8, which is the "size":6 that the upload rows expect.
writeFileSync(words, '你好');
// The mode makes the script executable, so that PCTryExecFile can start it by its path alone. The
// file "run" is its trace.
writeFileSync(script, `#!/bin/sh\nprintf run > ${inFolder('run')}\n`, { mode: 0o755 });
// The times are in seconds, so 2000 comes back as a modifyTime of 2e6 milliseconds. "new" is made
// first and also comes first in the alphabet, so the expected order, "old" before "new", can only
// come from the times.
for (const [name, time] of [
  ['new', 2000],
  ['old', 1000],
] as const) {
  mkdirSync(join(parent, name), { recursive: true });
  // Anything put into these folders afterwards would change their times.
  utimesSync(join(parent, name), time, time);
}

/**
 * The 11 returns as the type in EV2GetFeedbackData and as the last part of the store key in
 * hasSkin; the points are what that request must read back.
 */
const skin = await publish(11, { 'skin/star.json': '{"points":5}' });
/**
 * Published as "package/a.txt", but PCDownloadFile looks for "a.txt" directly in the target
 * folder.
 */
const archive = await publish(1, { 'package/a.txt': 'a' });
const unpacked = ({ client }: Around): string => join(localFolder(client), 'Temp/unpacked');
/**
 * The download requests answer with nothing, so the entry in the store for this room is the sign
 * that the skin has arrived.
 */
const hasSkin =
  (room: number) =>
  ({ client }: Around) =>
    client.waitFor(() => client.do('store', { get: `PC_THEME_CONFIG.${room}.11` }));
/** The demo school's answer to an upload of "words.txt". */
const uploaded = matching(/words\.txt","size":6/);

export const fileRows = {
  EV2GetAppDataTempDirectory: {
    gets: ok({
      data: {
        path: expect.toSatisfy((path: string) => path.includes('Temp') && existsSync(testPath(path))) as unknown,
      },
    }),
    wrong: 'same',
  },
  GetPCPathConfig: {
    gets: quiet({ data: having({ STATIC_PATH: aText, APP_VIDEO_BUFFER_PATH: aText }) }),
    wrong: 'same',
  },
  GetChildrenPath: {
    send: { parentPath: clientPath(parent), desc: false },
    gets: quiet({
      data: [
        { path: clientPath(join(parent, 'old')), modifyTime: 1e6 },
        { path: clientPath(join(parent, 'new')), modifyTime: 2e6 },
      ],
    }),
    wrong: { send: { parentPath: inFolder('absent') }, gets: quiet({ errNo: 1, errMsg: matching(/ENOENT/) }) },
  },
  AssetsCheck: { send: parent, gets: raw([{ path: parent, children: among('./new', './old') }]), wrong: 'refused' },
  EV2GetScreenShotPath: { gets: quiet({ data: matching(/[/\\]笔记截屏[/\\]$/) }), wrong: 'same' },
  EV2FileReader: {
    send: { filePath: words },
    gets: quiet({ errMsg: '', data: { content: '你好' } }),
    wrong: { send: {}, gets: quiet({ errNo: 1, errMsg: 'filePath not found', data: { content: '' } }) },
  },
  EV2SaveImg: {
    send: {
      data: 'data:image/png;base64,YWJj',
      fileType: 'PNG',
      saveTo: clientPath(inFolder('saved')),
      fileName: 'mine',
    },
    gets: ok({ data: { filePath: `${clientPath(inFolder('saved'))}/mine.png`, base64: 'data:image/png;base64,YWJj' } }),
    wrong: {
      send: { data: 'YWJj', saveTo: parent, fileName: '../out' },
      gets: ok({ errNo: 1, errMsg: matching(/Not a file name/) }),
    },
    shows: holds(picture, 'abc'),
  },
  EV2DeletePic: {
    send: { path: picture.replaceAll('/', '\\') },
    gets: ok(),
    wrong: { send: { path: '' }, gets: fails(/empty/) },
    // The path was sent with backslashes, yet the file looked for here is the same one.
    shows: ({ client }) => client.waitFor(() => !existsSync(picture)),
  },
  EV2Explorer: {
    send: { url: 'httpd.conf' },
    gets: nothing,
    wrong: { send: { url: '' }, gets: fails(/empty/) },
    shows: async ({ client }) => expect((await client.asked()).at(-1)).toEqual({ what: 'path', value: 'httpd.conf' }),
  },
  PCTrySpawn: {
    send: { ...shell, args: [...shell.args, 'echo spawned> spawned'], options: { cwd: clientPath(folder) } },
    gets: raw(true),
    wrong: 'same',
    shows: holds(inFolder('spawned'), 'spawned'),
  },
  PCTryExec: {
    send: writing('line', inFolder('line')),
    gets: raw(true),
    wrong: 'same',
    shows: holds(inFolder('line'), 'line'),
  },
  PCTryExecFile: {
    isLeftOut: wineLacks('a program that leaves a trace by itself'),
    send: script,
    gets: raw(true),
    wrong: 'same',
    shows: holds(inFolder('run'), 'run'),
  },

  EV2UploadFile: {
    send: { filePath: words.replaceAll('/', '\\'), fileType: 'txt' },
    gets: ok({ data: uploaded }),
    wrong: { send: { filePath: inFolder('absent') }, gets: fails(/ENOENT/) },
  },
  EV2StartUpload: {
    send: { path: words },
    gets: ok({ data: { status: 200, data: uploaded } }),
    wrong: { send: { path: inFolder('absent') }, gets: fails(/ENOENT/) },
  },
  PCDownloadFile: {
    send: (around: Around) => {
      const directory = unpacked(around).replaceAll('/', '\\');
      // The temporary folder sits beside the target and ends in "-zip", so the expected
      // /unpacked$/ can match only the target itself.
      return { config: { url: archive.url, filename: 'archive', directory, tempDirectory: `${directory}-zip` } };
    },
    gets: quiet({ data: matching(/unpacked$/) }),
    wrong: { send: { config: {} }, gets: quiet({ errNo: 1, data: '' }) },
    // The path depends on the client, so the check is made here and has to be called at once;
    // without the last brackets nothing would be read.
    shows: (around) => holds(join(unpacked(around), 'a.txt'), 'a')(),
  },
  EV2DownloadTheme: {
    send: { resourceList: [skin], courseIdOrLessonId: 5 },
    gets: nothing,
    wrong: 'refused',
    shows: hasSkin(5),
  },
  EV2DownloadThemeV2: {
    send: { resourceList: [{ sourceList: [skin], liveRoomIdList: [6] }] },
    gets: nothing,
    wrong: 'refused',
    shows: hasSkin(6),
  },
  EV2GetFeedbackData: {
    send: { name: 'star', type: 11, primaryKey: 5 },
    gets: raw({ points: 5 }),
    wrong: { send: { name: 'star', type: 11, primaryKey: 404 }, gets: nothing },
  },
} satisfies Rows;
