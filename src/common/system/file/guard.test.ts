// Real folders are only ever asked about here. Whatever deletes is aimed at the throw-away folders of this test file,
// and never by a relative or an empty path: the working folder is the project's.
import { existsSync, mkdirSync, readdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join, parse } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { APP_EXE_ROOT_PATH, APP_HOME_PATH, APP_USER_DATA_PATH, CODE_SRC_PATH, STATIC_PATH } from '@/config/paths';
import { tarOf } from '@test/support/archives';
import { decompress, FileOperation, removePath, removeSync } from '.';
import { fileHelper } from '../offered/fileHelper';
import { folderHelper } from '../offered/folderHelper';
import { givenPath, isKept } from './guard';
import { dir, fileDelete } from './jsapi';
import { pathStrFormat } from './pagePaths';
import { keptFolders } from './entries';

// The first archive waits for its thread, which is bundled first.
vi.setConfig({ testTimeout: 20_000 });

const sandbox = dirname(APP_HOME_PATH);
const at = (name: string): string => join(sandbox, name);
/**
 * One file in each of these kept folders; when it is gone, something has emptied, deleted or moved
 * the folder.
 */
const precious = [APP_HOME_PATH, APP_EXE_ROOT_PATH, APP_USER_DATA_PATH].map((folder) => join(folder, 'precious'));

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  // This has to stand before the loop: with paths outside a test folder it fails here, and nothing
  // is deleted.
  expect(sandbox).toContain('client-unit-');
  for (const name of readdirSync(sandbox)) rmSync(at(name), { recursive: true });
  for (const file of [...precious, at('other/file')]) {
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, '');
  }
  // Paths through this link reach the kept home under another name.
  symlinkSync(APP_HOME_PATH, at('link'));
});
afterEach(() => void vi.restoreAllMocks());

test('roots, the home, the runtime and the client are known by every name', () => {
  const node = dirname(process.execPath);
  const names = [parse(node).root, pathStrFormat('file:'), '.', '..', node, `${node}/`, dirname(node), CODE_SRC_PATH];
  // isKept answers false for an absent folder, so those that this machine lacks are left out.
  const there = [homedir(), dirname(homedir()), STATIC_PATH, join(CODE_SRC_PATH, 'index')].filter(existsSync);
  expect([...names, ...there].filter((path) => !isKept(path, keptFolders))).toEqual([]);
});

test('a folder that holds only a link on the way to a kept one is kept, its neighbours are not', () => {
  symlinkSync(APP_HOME_PATH, at('other/me'));
  mkdirSync(at('home2'));
  // The link other/me leads to home, so both the folder that holds the link and the folder behind
  // it are kept. home2 merely starts with the same letters.
  const kept = { places: [at('other/me')], code: at('code') };
  expect(['other', 'home', 'home2', 'bin'].filter((name) => isKept(at(name), kept))).toEqual(['other', 'home']);
});

// The blank strings fail as empty, the rest as no text. Node.js itself would accept the Buffer and
// the URL as paths.
test.each([[''], [' '], ['\t\n'], [undefined], [null], [5], [['a']], [Buffer.from('a')], [new URL('file:///a')]])(
  '%j is no path',
  (path) => expect(() => givenPath(path)).toThrow(/empty|no text/),
);

/**
 * Each entry aims one operation at a path, and its key completes the test's title. Moves are tried
 * from both ends, since a move also replaces its target.
 */
const ways: Record<string, (path: string) => unknown> = {
  'a page empties': (path) => dir(path, { empty: true }),
  'a page empties by address': (path) => dir(pathToFileURL(path).href, { empty: true }),
  'a page deletes': fileDelete,
  'a page deletes by bytes': (path) => fileDelete(Buffer.from(path) as never),
  removePath,
  removeSync,
  'a line file clears': (path) => new FileOperation(path, true),
  'the file helper removes': (path) => fileHelper._remove([path]),
  'the folder helper removes': (path) => folderHelper._remove(path),
  'a move takes away': (path) => folderHelper._move(path, at('moved')),
  'a move replaces': (path) => folderHelper._move(at('other'), path),
  'a new name takes away': (path) => folderHelper._rename(path, 'renamed'),
};

test.each(Object.entries(ways))('kept folders stay when %s', async (_, harm) => {
  const paths = ['home', 'home/', 'home/.', 'other/../home', 'link/', 'link/.', 'bin', 'appData', 'appData/korvani'];
  for (const path of paths) {
    // join would tidy away "/." and ".." before the operation saw them, hence the template. The
    // async wrapper turns a synchronous throw into a rejection, and both are ignored, because only
    // the surviving files count.
    await (async () => harm(`${sandbox}/${path}`))().catch(() => {});
    // The path stands on both sides so that a failure names the spelling that got through.
    expect([path, precious.filter((file) => !existsSync(file))]).toEqual([path, []]);
  }
});

test('neither a new name nor a file of an archive takes the place of a kept folder', async () => {
  writeFileSync(at('a.tar'), tarOf([{ name: 'good' }, { name: 'home' }]));
  await expect(decompress(at('a.tar'), sandbox)).rejects.toThrow('has to stay');
  expect(() => fileHelper._rename(at('other'), 'home')).toThrow('has to stay');
  // good comes first in the archive and is absent too, so the refusal came before it was put in
  // place.
  expect([existsSync(precious[0]), existsSync(at('good'))]).toEqual([true, false]);
});

test('what lies inside a kept folder may go, and a link goes without what it leads to', async () => {
  mkdirSync(at('home/lessons/1'), { recursive: true });
  // Emptying lessons has to remove this link without following it into the client's folder.
  symlinkSync(APP_EXE_ROOT_PATH, at('home/lessons/client'));
  symlinkSync(at('other'), at('home/link'));
  expect(dir(at('home/lessons'), { empty: true })).toEqual({ result: true });
  // The slash after link is dropped when the path is resolved, so the link goes and other keeps
  // its file.
  for (const name of ['home/lessons', 'home/link/']) await fileDelete(at(name));
  expect(['home', 'bin', 'other'].map((name) => readdirSync(at(name)))).toEqual([['precious'], ['precious'], ['file']]);
});
