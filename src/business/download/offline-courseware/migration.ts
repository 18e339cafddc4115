// Takes over the lessons of the older client. Each lesson has a folder with the file "prop", which describes it.
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { makeVideoPathByData, namesLesson } from '@/common/system/file-manager/folders';
import { cacheOfflineData2LocalData, type OfflineLesson } from '@/common/system/file-manager/lessons';
import { exists } from '@/common/system/file/fs2';
import { copyEntry, remove } from '@/common/system/file/entries';
import { APP_USER_LOCAL_SANLIVE_OFFLINE_PATH as OLD_ROOT } from '@/config/paths';
import { ILectureDownloadListStatus as Status, LectureDownloadType } from '@/config/records/offlineLecture';
import { localData } from '@/data/localData';
import { LocalDataKey } from '@/enum/storeKeys';
import { OfflineLog } from '@/logger';
import { isObject } from '@/utils/kinds';

/** Returns whether the folders that were chosen in the older client have been taken over. */
export const isOfflineTransferBegun = (): boolean =>
  typeof localData.get(LocalDataKey.OFFLINE_TRANSFER_DONE) === 'number';

export const isOfflineTransferDone = (): boolean => Boolean(localData.get(LocalDataKey.OFFLINE_TRANSFER_DONE));

export const setOfflineTransferDone = (isDone: boolean): void =>
  void localData.set(LocalDataKey.OFFLINE_TRANSFER_DONE, isDone ? 1 : 0);

/** Returns nothing if the file does not describe a lesson. */
function parseProp(text: string, id: string): OfflineLesson | undefined {
  const lines = text.split(/\r?\n/);
  const valueOf = (key: string) => lines.find((line) => line.includes(`${key}=`))?.split('=')[1];
  const [current, total] = ['current', 'total'].map(valueOf).map((value) => (value ? Number(value) : undefined));
  let request: unknown;
  try {
    request = JSON.parse(Buffer.from(valueOf('AllParams') ?? '', 'base64').toString());
  } catch (error) {
    OfflineLog.error('compatible_ decodeAllParams failed: ', id, (error as Error).message);
  }
  if (!isObject(request) || !request.uid || !request.lessonId || !namesLesson(request.uid, id)) return undefined;
  const status = current === total ? Status.FINISH : Status.STOP;
  const { SANLIVE: type } = LectureDownloadType;
  return { current, total, id, url: request.url as string, type, extInfo: request, status, _convert: true };
}

/** Removes the old folder last. If the client ends in between, the lesson is still in one of the two places. */
async function takeOver(id: string): Promise<void> {
  const old = join(OLD_ROOT, id);
  const names = await readdir(old);
  const playlist = names.find((name) => name.includes('.m3u8'));
  if (!playlist || exists(join(old, 'prop')) !== 'file') return;
  const record = parseProp(await readFile(join(old, 'prop'), 'utf8'), id);
  if (!record) return;
  const folder = makeVideoPathByData(record.extInfo?.uid, id);
  for (const name of names.filter((one) => one.includes('.m3u8') || one.includes('.ts'))) {
    await copyEntry(join(old, name), join(folder, name), { overwrite: true });
  }
  const path = join(folder, playlist);
  if (!cacheOfflineData2LocalData({ ...record, path })) throw new Error('cacheOfflineData2LocalData failed');
  OfflineLog.info('迁移数据完成 ', path);
  await remove(old);
}

/** Returns false if a lesson could not be taken over, so that the next start tries again. */
export async function compatibleSanLiveFiles(): Promise<boolean> {
  if (exists(OLD_ROOT) !== 'dir') return true;
  const entries = await readdir(OLD_ROOT, { withFileTypes: true });
  if (entries.length === 0) OfflineLog.info('迁移数据：无数据需要迁移 ');
  let isDone = true;
  for (const { name } of entries.filter((entry) => entry.isDirectory())) {
    await takeOver(name).catch((error: unknown) => {
      OfflineLog.error('copy file  failed', join(OLD_ROOT, name), error);
      isDone = false;
    });
  }
  return isDone;
}
