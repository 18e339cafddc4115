import type { LessonCache } from '@kit/playback/cachePage/lessonCache';
import { CacheStatus } from '@kit/playback/lessons';
import { onHost } from '../shell/conf';
import { homeAppStore } from '../shell/store';
import { $toast } from '../shell/widgets/toast';
import { uid } from './CacheLists';
import { lessonDownloadManager as manager } from './downloadManager';
import { openLesson } from './openLesson';
import type { Standstill } from './queueGuard';

const reasons: Record<Standstill, string> = {
  paused: '上一课已暂停',
  school: '网络不可用',
  diskFull: '磁盘空间不足',
  class: '正在上课',
};

/** Tells why no waiting lesson is started. Returns "" as long as the queue goes on. */
export const standstillReason = (): string => (manager.standstill ? reasons[manager.standstill] : '');

/** Gives the download manager the form that the cache page expects. */
export const lessonCache: LessonCache = {
  lists: manager,
  isRead: () => manager.isRead,
  uid: () => (homeAppStore.getters.isLogin ? uid() : ''),
  // Only the school knows which lessons have expired.
  getCacheFiles: (isAnotherLook) => manager.getCacheFiles(!isAnotherLook && navigator.onLine),
  isBusy: () => manager.isBusy,
  waitsFor: ({ cacheStatus }) =>
    cacheStatus === CacheStatus.paused ? '已暂停' : ['等待中', standstillReason()].filter(Boolean).join(' · '),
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
