// What comes between the pupil and the lesson: a refresh, a reload, a locked screen, and leaving the room.
import { type Ref, onScopeDispose, readonly, ref } from 'vue';
import { beforeExit, pageApi } from '../page';
import { onRoomEvent, PlayStatus, roomBus } from '../roomBus';
import { useTimer } from '@kit/scope';
import { log } from './log';
import { savePosition, saveProgress } from './savedProgress';
import type { Playback } from './usePlayback';

const REFRESH_MS = 3000;
const SAVE_EVERY_MS = 5000;

/** Returns whether the short pause of a refresh is running. */
export function useRefresh(playback: Playback): Readonly<Ref<boolean>> {
  const courseLoading = ref(false);
  const pause = useTimer();

  onRoomEvent('KEJIAN_REFRESH', () => {
    log.info('刷新课件');
    roomBus.emit('CHANGE_PLAY_STATUS', PlayStatus.loadCourseware);
    courseLoading.value = true;
    playback.pause();
    pause.start(() => {
      courseLoading.value = false;
      playback.play();
      // A player that had failed is trying again now. If it succeeds, it changes the status itself.
      roomBus.emit('CHANGE_PLAY_STATUS', playback.hasPicture() ? PlayStatus.living : PlayStatus.loadFail);
    }, REFRESH_MS);
  });

  onRoomEvent('TEACHER_VIDEO_REFRESH', () => {
    log.info('监听到刷新老师视频');
    playback.release(true);
    log.info('重新加载player实例');
    void playback.start();
  });

  return readonly(courseLoading);
}

export function useSystemLock(playback: Playback): void {
  // The client cannot remove this listener, so it is only ignored later.
  let listens = true;
  onScopeDispose(() => (listens = false));
  try {
    pageApi.system?.systemLock((isLocked) => {
      if (!listens) return;
      log.info('系统锁屏数据：', JSON.stringify(isLocked));
      if (isLocked) playback.pause();
      else playback.play();
    });
  } catch (error) {
    log.warn('fe系统锁屏错误', error);
  }
}

/** Saves the pupil's place while the lesson plays, since a client that crashes does not leave the room in order. */
export function useSavedPlace({ state }: Playback): void {
  const timer = setInterval(() => {
    if (!state.isRestored || state.isPaused || state.progressLoading) return;
    saveProgress(state);
    savePosition(state.currentDuration);
  }, SAVE_EVERY_MS);
  onScopeDispose(() => clearInterval(timer));
}

/** Each step runs even if another fails, and no failure keeps the pupil in the room. */
export function useSavingExit({ state, release }: Playback, stopWatching: () => void): void {
  const saving = [
    () => savePosition(state.currentDuration),
    () => {
      log.info('ExitClassRoom currentDuration', state.currentDuration, state.maxDuration);
      log.info('ExitClassRoom saveOfflinePlayProgress', JSON.stringify(saveProgress(state)));
    },
  ];
  const clearPlayer = (): void => {
    log.info('清除播放器');
    release();
  };
  const leave = (): void => {
    for (const step of [...(state.isRestored ? saving : []), stopWatching, clearPlayer]) {
      try {
        step();
      } catch (error) {
        log.error('ExitClassRoom', error);
      }
    }
  };
  onScopeDispose(beforeExit(leave, { first: true }));
}
