import { expect, test } from 'vitest';
import { onLinux } from '@test/support/systems';
import { isFull, shortName, windowsName } from './disk';

onLinux.each([
  ['a full disk', { code: 'ENOSPC', errno: -28 }, true],
  ['a used up share of the disk', { code: 'UNKNOWN', errno: -122 }, true],
  ['the same in an asynchronous call', { code: 'Unknown system error -122', errno: -122 }, true],
  ['a disk that may not be written', { code: 'EROFS', errno: -30 }, false],
])('knows whether %s has no room', (_, fields, expected) => {
  expect(isFull(Object.assign(new Error('write'), fields))).toBe(expected);
});

test.each([
  ['第1讲: 1/2?.pdf', '第1讲： 1／2？.pdf'],
  ['con', 'con_'],
  ['Nul.tar.gz', 'Nul_.tar.gz'],
  ['com1 .txt', 'com1_ .txt'],
  ['分数的认识...', '分数的认识..．'],
  ['a\tb ', 'a_b_'],
  ['.config', '.config'],
  ['console.log', 'console.log'],
])('Windows takes "%s" as "%s"', (name, taken) => expect(windowsName(name)).toBe(taken));

test.each([
  ['分数', '.pdf', '分数'.repeat(118), '分数'.repeat(39)],
  ['བོད', '.pdf', `${'བོད'.repeat(78)}བོ`, 'བོད'.repeat(26)],
  ['👩‍🏫', '.pptx', '👩‍🏫'.repeat(47), '👩‍🏫'.repeat(21)],
  ['第1讲. ', '', '第1讲. '.repeat(48).slice(0, -2), `${'第1讲. '.repeat(26)}第1`],
])('a long title of "%s" keeps whole letters and its extension "%s"', (part, extension, onWindows, elsewhere) => {
  const name = part.repeat(300) + extension;
  expect([shortName(name, true), shortName(name, false)]).toEqual([onWindows + extension, elsewhere + extension]);
  expect(shortName(part + extension)).toBe(part + extension);
});
