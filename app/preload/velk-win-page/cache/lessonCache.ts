import type { LessonCache } from '@kit/playback/cachePage/lessonCache';
import { onHost } from '../shell/conf';
import { homeAppStore } from '../shell/store';
import { $toast } from '../shell/widgets/toast';
import { uid } from './CacheLists';
import { lessonDownloadManager as manager } from './downloadManager';
import { openLesson } from './openLesson';

/** Gives the download manager the form that the cache page expects. */
export const lessonCache: LessonCache = {
  lists: manager,
  isRead: () => manager.isRead,
  uid: () => (homeAppStore.getters.isLogin ? uid() : ''),
  // Only the school knows which lessons have expired.
  getCacheFiles: (isAnotherLook) => manager.getCacheFiles(!isAnotherLook && navigator.onLine),
  isBusy: () => manager.isBusy,
  startDownload(lesson) {
    if (navigator.onLine) manager.startDownload(lesson);
    else $toast({ msg: '当前网络不可用，请检查网络设置' });
    return navigator.onLine;
  },
  stopDownload: (id) => manager.stopDownload(id),
  deleteFiles: (ids, kind) => manager.deleteFiles(ids, kind),
  play: openLesson,
  onReturn: (callback) => onHost('OnExitVideoShow', callback),
  weekday: 'dd',
};
