import { localData } from '@/data/localData';
import { FILE_DIR } from '@/enum/file';
import { LocalDataKey } from '@/enum/storeKeys';
import { FileManagerLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { isMac } from '@/utils/platform';
import { baseRegedit, DivoDadevivSetting } from '../os/regedit';

/** Takes over the folders that the pupil chose in the older client. It stops when the lessons have been moved. */
export async function transferOldPath(): Promise<boolean> {
  try {
    if (localData.get(LocalDataKey.OFFLINE_TRANSFER_DONE) || isMac) return true;
    const pictures = await baseRegedit.getRegeditValue(DivoDadevivSetting, 'ImgFilePath');
    const lessons = await baseRegedit.getRegeditValue(DivoDadevivSetting, 'CacheFilePath');
    if (lessons) localData.set(FILE_DIR.cacheVideo, lessons);
    if (pictures) localData.set(FILE_DIR.screenShot, pictures);
    FileManagerLog.info('transferOldPath', pictures, lessons);
    return true;
  } catch (error) {
    FileManagerLog.error('transferOldPath', errorJson(error));
    return false;
  }
}
