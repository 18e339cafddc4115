import { mkdirSync, rmSync } from 'node:fs';
import { expect, onTestFinished, test, vi } from 'vitest';
import { localDataPath } from '@/logger/paths';
import type { RequestEvent } from '../types';
import { recordHandlers } from './records';

test('a page hears of a record that cannot be kept, as on a full disk, and still finds it', () => {
  const reply = vi.fn<RequestEvent['reply']>();
  const ask = (type: string) =>
    recordHandlers.FeStorageLocalData({ reply } as unknown as RequestEvent, [
      1,
      [JSON.stringify({ type, name: 'notes', data: 'a' })],
    ]);
  // Nothing can be written where a folder stands in the way.
  mkdirSync(`${localDataPath}/a`, { recursive: true });
  onTestFinished(() => rmSync(localDataPath, { recursive: true }));
  for (const type of ['writefile', 'readfile', 'deletefile']) ask(type);
  expect(reply.mock.calls).toEqual([
    ['PC_WriteFileCB', { callbackString: 'fail' }],
    ['PC_ReadFileCB', { notes: 'a' }],
    ['PC_DeleteFileCB', { callbackString: 'fail' }],
  ]);
});
