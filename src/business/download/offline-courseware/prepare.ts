import { mkdir } from 'node:fs/promises';
import { transferOldPath } from '@/common/system/file-manager/helper';
import { getOfflineNormalPath, getOfflineNotesPath, getOfflineVideoPath } from '@/common/system/file-manager/folders';
import { isAway } from '@/common/system/file-manager/reach';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { OfflineLog } from '@/logger';
import {
  compatibleSanLiveFiles,
  isOfflineTransferBegun,
  isOfflineTransferDone,
  setOfflineTransferDone,
} from './migration';
import { scanLocalOffLineFile } from './scan';

/** Brings folders and index in order before the first download. The older client's lessons follow in their own time. */
export async function prepareOfflineRoot(): Promise<void> {
  // Once, though some lessons may still be to move at later starts: the pupil may have chosen other folders since.
  if (!isOfflineTransferBegun() && (await transferOldPath())) setOfflineTransferDone(false);
  // Folders made in the place of a drive that is away would be taken for its own, without its lessons.
  const isMissing = await isAway(getOfflineVideoPath());
  for (const folder of isMissing ? [] : [getOfflineNotesPath(), getOfflineVideoPath(), getOfflineNormalPath()]) {
    await mkdir(folder, { recursive: true }).catch((error: unknown) => OfflineLog.error('init 创建目录失败', error));
  }
  const uid = memoryData.get(MemoryKey.UID);
  if (uid) await scanLocalOffLineFile(String(uid));
  if (isOfflineTransferDone()) return;
  OfflineLog.info('迁移旧数据');
  compatibleSanLiveFiles().then(setOfflineTransferDone, (error: unknown) => OfflineLog.error('迁移旧数据失败', error));
}
