// Starts and ends the player, and keeps the position that the page shows.
import { onScopeDispose, reactive } from 'vue';
import { SKIPPED_DAMAGE } from '@kit/playback/texts';
import { lessonSource } from '../player/lessonSource';
import type { PlayerEvent, PlayerListener, RoomPlayer } from '../player/RoomPlayer';
import { PlayStatus, roomBus } from '../roomBus';
import { useTimer } from '@kit/scope';
import { log } from './log';
import { reportMilestone, reportPlayerError } from './monitor';
import { $toast } from '../notices';
import { savedPosition } from './savedProgress';

const POLL_MS = 1000;
const TOLD_MS = 5000;

export function usePlayback(player: RoomPlayer) {
  const state = reactive({
    /** The position that is shown and the lesson's length, in seconds. */
    currentDuration: 0,
    maxDuration: 0,
    isPaused: false,
    /** The lesson has been played to its end. */
    isFinishLesson: false,
    /** The player has reached the saved position. Until then, the shown position must not overwrite the saved one. */
    isRestored: false,
    /** The pupil is choosing a position with a drag or a key. Meanwhile the player's own position is ignored. */
    progressLoading: false,
    volume: 50,
    speed: 1,
  });
  const poll = useTimer();
  /** Whether the stream has shown a picture. Each stream starts at 0 and seeks to its position at the first picture. */
  let hasPicture = false;
  let hasReadSaved = false;
  /** Counts the releases, so that a start that is still running can tell that it is no longer wanted. */
  let releases = 0;

  function follow(): void {
    if (!hasPicture || state.progressLoading) return;
    const position = player.getCurrentPosition();
    if (state.maxDuration > 0 && position === state.maxDuration) return finish();
    if (position === state.currentDuration) log.info('返回了一样的进度，不更新互动时间');
    state.currentDuration = position;
    poll.start(follow, POLL_MS);
  }

  function finish(): void {
    state.isFinishLesson = true;
    log.info('正常播放结束，重置');
    pause();
    seek(0);
  }

  function play(): void {
    log.info('开始调用播放');
    if (!player.isPlaying && !player.isPause) hasPicture = false;
    player.play();
    poll.start(follow, POLL_MS);
    log.info('调用播放成功');
    state.isPaused = false;
  }

  function pause(): void {
    log.info('开始调用暂停');
    player.pause();
    state.isPaused = true;
    poll.stop();
    log.info('lbp-停止监听进度');
    log.info('lbp-调用暂停成功');
  }

  /** The lesson continues from there, even if it was paused. */
  function seek(position: number): void {
    poll.stop();
    player.seek(position);
    state.currentDuration = position;
  }

  function fail(...details: unknown[]): void {
    state.isPaused = true;
    poll.stop();
    log.error('Player 播放失败：', ...details);
    roomBus.emit('CHANGE_PLAY_STATUS', PlayStatus.loadFail);
    reportPlayerError();
  }

  const reactions: Record<PlayerEvent, PlayerListener> = {
    onPrepared() {
      reportMilestone('START_PLAY');
      state.maxDuration = player.getduration();
      log.info('Player maxDuration', state.maxDuration);
      roomBus.emit('CHANGE_PLAY_STATUS', PlayStatus.living);
    },
    onError: (_id, ...details) => fail(...details),
    onInterrupted(_id, ...details) {
      log.error('Player-播放中断了：', ...details);
      seek(state.currentDuration);
    },
    onDamaged() {
      log.warn('跳过了损坏的片段', state.currentDuration);
      // Before the first picture the stream is not yet at the lesson's position, so the damage does not matter.
      if (hasPicture) $toast({ msg: SKIPPED_DAMAGE, duration: TOLD_MS });
    },
    onSeekCompleted() {
      reportMilestone('SEEK_COMPLETE');
      state.isRestored ||= hasPicture;
      play();
    },
    onFirstVideo() {
      reportMilestone('START_RENDER');
      // The page may already show a failure, if the stream was slow to start.
      roomBus.emit('CHANGE_PLAY_STATUS', PlayStatus.living);
      player.setVol(state.volume);
      // After a reload the lesson continues where it was.
      const position = hasReadSaved ? state.currentDuration : savedPosition(state.maxDuration);
      hasPicture = hasReadSaved = true;
      // The stream has already played a little, which a lesson without a saved position must not repeat.
      seek(position || player.getCurrentPosition());
    },
  };

  async function start(): Promise<void> {
    const releasesBefore = releases;
    try {
      const source = await lessonSource();
      if (releases !== releasesBefore || !(await player.init(source))) return;
    } catch (error) {
      return fail(error);
    }
    for (const [name, react] of Object.entries(reactions)) player.on(name as PlayerEvent, react);
    log.info('Player-初始化播放器，打开视频成功');
    // Set before the player starts, or the first sound would be at full volume.
    player.setVol(state.volume);
    player.play();
    player.setPlaySpeed(state.speed);
    log.info('Player-初始化播放器，设置倍速成功', state.speed);
  }

  function release(full = false): void {
    releases++;
    hasPicture = false;
    poll.stop();
    player.destroy(full);
  }

  function setVolume(volume: number): void {
    log.info('lbp-设置音量： ', volume);
    player.setVol((state.volume = volume));
  }

  function setSpeed(speed: number): void {
    player.setPlaySpeed((state.speed = speed));
    log.info('调用了播放器的倍速播放：', speed);
  }

  onScopeDispose(() => release(true));

  return { state, start, release, play, pause, seek, setVolume, setSpeed, hasPicture: () => hasPicture };
}

export type Playback = ReturnType<typeof usePlayback>;
