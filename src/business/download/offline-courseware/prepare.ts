import { mkdir } from 'node:fs/promises';
import { transferOldPath } from '@/common/system/file-manager/helper';
import {
  forgetFormerRoot,
  getOfflineNormalPath,
  getOfflineNotesPath,
  getOfflineVideoPath,
} from '@/common/system/file-manager/folders';
import { followDataFolder } from '@/common/system/file-manager/lessons';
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

/** Prepares folders and index before the first download. The lessons of the older client are moved later. */
export async function prepareOfflineRoot(): Promise<void> {
  forgetFormerRoot();
  // The old choice of folders is taken over only once, even if some lessons are still to be moved at later starts. The
  // pupil may have chosen other folders in the meantime.
  if (!isOfflineTransferBegun() && (await transferOldPath())) setOfflineTransferDone(false);
  // If the drive is not connected, new folders in its place would look like the drive without its lessons.
  const isMissing = await isAway(getOfflineVideoPath());
  for (const folder of isMissing ? [] : [getOfflineNotesPath(), getOfflineVideoPath(), getOfflineNormalPath()]) {
    await mkdir(folder, { recursive: true }).catch((error: unknown) => OfflineLog.error('init 创建目录失败', error));
  }
  followDataFolder();
  const uid = memoryData.get(MemoryKey.UID);
  if (uid) await scanLocalOffLineFile(String(uid));
  if (isOfflineTransferDone()) return;
  OfflineLog.info('迁移旧数据');
  compatibleSanLiveFiles().then(setOfflineTransferDone, (error: unknown) => OfflineLog.error('迁移旧数据失败', error));
}
