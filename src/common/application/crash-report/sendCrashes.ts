/*
 * Uploads the crash records of a folder one by one and renames each that the school accepts. The
 * file name is the only memory of what is still to be sent: a record keeps its UNSENT ending until
 * the upload has succeeded, so a later call finds it again. Calls for the same folder take turns,
 * which keeps two of them from uploading the same file.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import FormData from 'form-data';
import { UNSENT } from '@/addons/natives/crashReporter';
import { CRASH } from '@/apis';
import { collect, MOST_JSON_BYTES, textOf } from '@/common/network/transport/collect';
import { exchange } from '@/common/network/transport/exchange';
import { multipart } from '@/common/network/transport/multipart';
import { withNumbers } from '@/enum/answers';
import { takeName } from '@/shell/system/disk';
import { inTurn } from '@/utils/inTurn';
import { CrashNodeLog as log } from '@/logger';
import { errorJson } from '@/utils/errors';

const FIELDS = ['type', 'source', 'version', 'logId', 'uid', 'time'];

async function send(folder: string, name: string): Promise<void> {
  const filename = name.replace(UNSENT, '.log');
  const content = await readFile(join(folder, name));
  const record = JSON.parse(content.toString()) as Record<string, unknown>;
  const form = new FormData();
  form.append('upload', content, { filename });
  for (const field of FIELDS) form.append(field, String(record[field]));
  const answer = await exchange({ url: new URL(CRASH), method: 'POST', timeout: 20_000, ...(await multipart(form)) });
  const { errNo } = withNumbers(JSON.parse(textOf(await collect(answer, MOST_JSON_BYTES))) as { errNo?: number });
  if (errNo !== 0) throw new Error(`refused with ${errNo}`);
  // The rename comes last, since any earlier failure must leave the record marked as unsent.
  await takeName(join(folder, name), join(folder, filename));
}

const failed = (error: unknown): void => log.error('[crash监控] 上传失败', errorJson(error));

/** Uploads the records that the school does not have yet. If an upload fails, the next crash or start repeats it. */
export const sendCrashes = (folder: string): Promise<void> =>
  inTurn(folder, async () => {
    // Each file has its own catch, so one unreadable or refused record does not hold back those
    // after it.
    for (const name of await readdir(folder)) if (name.endsWith(UNSENT)) await send(folder, name).catch(failed);
  }).catch(failed);
