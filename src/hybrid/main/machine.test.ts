import { expect, test, vi } from 'vitest';
import type { Sender } from '@/shell';
import { IpcLog } from '@/logger';
import { startForPage } from './machine';

const { execPath: node } = process;

test.each([
  ['spawn', node, node],
  ['spawn', { cmd: node, args: ['--version'] }, node],
  ['exec', `"${node}" --version`, `"${node}"`],
  ['exec', 'node --version', 'node'],
  ['execFile', node, node],
] as const)('the log names the page and the program, but no arguments: %s %s', async (way, given, program) => {
  const log = vi.spyOn(IpcLog, 'info').mockReturnValue();
  const url = 'https://www.korvani.test/home';
  await startForPage({ frame: { url } } as Sender, way, given);
  expect(log.mock.lastCall).toEqual(['a page starts a program', url, way, program]);
});
