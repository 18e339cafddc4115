import { mkdtempSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { commandLine } from './commandLine';
import { programFolderOf, projectFolderOf, sourceFolderOf } from './layout';
import { readRuntimeFile } from './runtimeFile';

const folder = mkdtempSync(join(commandLine.data!, 'runtime-'));

function fileWith(text: string): string {
  const path = join(folder, 'runtime.json');
  writeFileSync(path, text);
  return path;
}

it('keeps keys and tokens out of the record that pages get', () => {
  const { config, secrets } = readRuntimeFile(fileWith('{"appName":"a","tips":0,"secrets":{"uploadFileToken":"t"}}'));
  expect(config).toEqual({ appName: 'a', tips: 0, appHost: 'https://www.korvani.test' });
  expect(secrets).toEqual({ uploadFileToken: 't' });
});

it('takes what editors and people write in another way', () => {
  const { config } = readRuntimeFile(fileWith('\uFEFF{"appName":"a","appHost":"https://www.school.test/"}'));
  expect(config).toEqual({ appName: 'a', appHost: 'https://www.school.test' });
});

it.each([
  ['{"appName":', 'is not valid JSON'],
  ['[]', 'holds no JSON object'],
  ['{}', 'has no "appName"'],
])('names the file and what is wrong with %s', (text, fault) => {
  const path = fileWith(text);
  expect(() => readRuntimeFile(path)).toThrow(`Runtime file ${path} ${fault}`);
});

it('says that the file is missing', () => {
  const path = join(folder, 'none.json');
  expect(() => readRuntimeFile(path)).toThrow(`Runtime file ${path} is missing`);
});

it('finds the project from any depth of the bundles, in both layouts', () => {
  const source = sourceFolderOf('/home/src/app/resources/app/src/index/chunk-1.js');
  expect(source).toBe('/home/src/app/resources/app/src');
  expect(projectFolderOf(source, true)).toBe('/home/src/app/resources/app');
  expect(projectFolderOf(source, false)).toBe('/home/src/app');
  expect(() => sourceFolderOf('/home/app/main.js')).toThrow('No folder "src"');
});

it.each([
  ['/opt/korvani/resources/app', false, '/opt/korvani'],
  ['/opt/korvani', false, '/opt/korvani'],
  ['/home/resources/app', true, '/home/resources/app'],
])('takes no folder above %s for its own unless it is installed there', (project, isCore, folder) => {
  expect(programFolderOf(project, isCore)).toBe(folder);
});
