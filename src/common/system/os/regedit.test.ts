/*
 * Checks BaseRegedit over both kinds of registry. The first test uses the one chosen for the
 * current system; the second hands WindowsRegistry a fake runner, so it needs no Windows and can
 * inspect the arguments and supply raw console bytes.
 */
import { expect, test, vi } from 'vitest';
import { BaseRegedit, DivoDadevivSetting, SCSCacheSetting, WindowsRegistry } from './regedit';

test('values outlive the client, whatever the case of their keys', async () => {
  const registry = new BaseRegedit();
  await registry.setRegeditValue(SCSCacheSetting, { '7_ALI': { value: 12345678901, type: 'REG_QWORD' } });
  await registry.setRegeditValue(DivoDadevivSetting, { ImgFilePath: { value: '', type: 'REG_SZ' } });
  const later = new BaseRegedit();
  // FileRegistry lowercases path and name together, so both spellings of the path lead to one
  // entry.
  expect(await later.getRegeditValue(SCSCacheSetting.replace('SOFTWARE', 'Software'), '7_ALI')).toBe(12345678901);
  expect(await later.getRegeditValue(DivoDadevivSetting, 'ImgFilePath')).toBe('');
  expect(await later.getRegeditValue(DivoDadevivSetting, 'missing')).toBe('');
});

test('on Windows the system is asked', async () => {
  const gbk = Buffer.from([0xbf, 0xce]);
  const answers: Record<string, Buffer> = {
    folder: Buffer.concat([
      Buffer.from('\r\nHKEY_CURRENT_USER\\K\r\n    folder    REG_SZ    D:\\'),
      gbk,
      Buffer.from(' 1\r\n\r\n'),
    ]),
    version: Buffer.from('\r\nHKEY_CURRENT_USER\\K\r\n    version    REG_QWORD    0x2dfdc1c35\r\n\r\n'),
    empty: Buffer.from('\r\nHKEY_CURRENT_USER\\K\r\n    empty    REG_SZ\r\n\r\n'),
  };
  // The fourth argument is the value's name for both query and add. Exit code 1 means a missing
  // value and is answered quietly with ""; "ENOENT" means the program could not be run, which is
  // logged.
  const run = vi.fn(async ([, , , name]: string[]) => {
    if (name in answers) return answers[name];
    throw Object.assign(new Error('not found'), { code: name === 'missing' ? 1 : 'ENOENT' });
  });
  const complaint = vi.spyOn(console, 'error').mockImplementation(() => {});
  const registry = new BaseRegedit(new WindowsRegistry(run));
  const read = (name: string): Promise<unknown> => registry.getRegeditValue('HKCU\\K', name);
  expect(await Promise.all(['folder', 'version', 'empty', 'missing'].map(read))).toEqual([
    'D:\\课 1',
    12345678901,
    '',
    '',
  ]);
  expect(complaint).not.toHaveBeenCalled();
  expect(await read('no program')).toBe('');
  await registry.setRegeditValue('HKCU\\K', { a: { value: 1, type: 'REG_QWORD' } });
  expect(run).toHaveBeenLastCalledWith(['add', 'HKCU\\K', '/v', 'a', '/t', 'REG_QWORD', '/d', '1', '/f']);
  // One complaint is from the failed read, the other from the write, which the runner rejects
  // because it has no answer for "a".
  expect(complaint).toHaveBeenCalledTimes(2);
});
