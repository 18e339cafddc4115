import { expect, test } from 'vitest';
import { registryTree, registryValues } from './windows';

/** The output of "reg query" on a Chinese system, whose words are in code page 936. */
const answer = Buffer.concat(
  [
    '\r\nHKEY_CURRENT_USER\\Software\\K\r\n    (',
    [0xc4, 0xac, 0xc8, 0xcf],
    ')    REG_SZ    C:\\Program Files\\a.exe\r\n    My Pictures    REG_EXPAND_SZ    %USERPROFILE%\\',
    [0xcd, 0xbc, 0xc6, 0xac],
    '\r\n    empty    REG_SZ    \r\n    version    REG_QWORD    0x2dfdc1c35\r\n\r\n',
    'HKEY_CURRENT_USER\\Software\\K\\Below\r\n',
  ].map((part) => Buffer.from(part as string)),
);

test('the registry’s values are read as its program prints them', () => {
  expect(registryValues(answer)).toEqual([
    { name: '(默认)', type: 'REG_SZ', data: 'C:\\Program Files\\a.exe' },
    { name: 'My Pictures', type: 'REG_EXPAND_SZ', data: '%USERPROFILE%\\图片' },
    { name: 'empty', type: 'REG_SZ', data: '' },
    { name: 'version', type: 'REG_QWORD', data: '0x2dfdc1c35' },
  ]);
});

test.each([
  ['with values of its own', '\r\nHKEY_LOCAL_MACHINE\\SOFTWARE\\K\r\n    a    REG_DWORD    0x1\r\n', { a: '0x1' }],
  ['without', '', undefined],
])('a key %s is read together with the keys below it', (_, own, texts) => {
  const below = '\r\nHKEY_LOCAL_MACHINE\\SOFTWARE\\K\\List\r\n    1    REG_SZ    *\r\n    2    REG_SZ    b.test\r\n';
  const tree = registryTree('HKLM\\Software\\K', own + below);
  const read = Object.fromEntries(Array.from(tree, ([path, found]) => [path, Object.fromEntries(found)]));
  expect(read).toEqual({ ...(texts && { '': texts }), List: { 1: '*', 2: 'b.test' } });
});
