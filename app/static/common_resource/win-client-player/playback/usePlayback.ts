// The lesson's life in the page: which room plays, where it is, and how it ends or fails.
import { getUrlParam } from '@kit/query';
import { useTimer } from '@kit/scope';
import { GLOBAL_VUE } from '@kit/widgets/base/bus';
import { reactive } from 'vue';
import { isOffline, isThreeSplit } from '../globals';
import { END_SECONDS, ResumeRecords } from '../lesson/ResumeRecords';
import { readLesson, rememberRoom, type Room, sourceOf } from '../lesson/rooms';
import type { PlayerHandlers, RecordPlayer } from '../recordPlayer/RecordPlayer';

/** Counts as the length until the player has told it. */
const UNKNOWN_LENGTH = 3600;
const CRASH_PAUSE_MS = 5000;

const RELOAD = '刷新';
const failures = {
  network: '视频播放失败，请刷新重试',
  damaged: '该文件被损坏，请删除该文件并重新缓存',
  stuck: '系统出现异常，请刷新重试',
};

/** `onStart` comes with each start: a player begins at its usual speed. */
export function usePlayback(player: RecordPlayer, onStart: () => void) {
  const lessonId = getUrlParam('lessonId');
  const isFromNetwork = /^https?:/i.test(getUrlParam('lessonVideo') ?? '');
  const records = new ResumeRecords(lessonId);
  const state = reactive({
    /** In the order in which they are played. */
    rooms: [] as Room[],
    room: undefined as Room | undefined,
    isPlay: false,
    isLoading: true,
    /** The room has ended or failed: what would go on with it starts it again. */
    isPlayerStop: false,
    isShowStopToast: false,
    isShowReloadVideo: false,
    failedDesc: '',
    failedBtn: '',
    isShowExercise: true,
    maxDuration: UNKNOWN_LENGTH,
    hasDuration: false,
    /** What the page shows: where the player is, or where the pupil is about to go. */
    seek: 0,
    /** The pupil is choosing a position; the player's own is not shown meanwhile. */
    isChoosing: false,
  });
  /** Where the player was last, or is to begin. */
  let position = 0;
  /** The room has told a position of its own. Before that, its end is none. */
  let hasPosition = false;
  let mayReload = true;
  const crashPause = useTimer();

  function fail(text: string, button: string): void {
    Object.assign(state, { failedDesc: text, failedBtn: button, isShowReloadVideo: true });
  }

  const events: PlayerHandlers = {
    playStart() {
      state.isShowExercise = state.isPlay = true;
      state.isShowStopToast = state.isLoading = state.isPlayerStop = state.isShowReloadVideo = false;
    },
    getMaxDulation(seconds) {
      state.maxDuration = seconds;
      state.hasDuration = true;
    },
    timeUpdate(now) {
      position = now;
      hasPosition = true;
      if (!state.isChoosing) state.seek = now;
      GLOBAL_VUE.emit('update_chat_record', now);
      records.note(state.room!.liveRoomId, now, state.maxDuration);
    },
    buffering() {
      state.isLoading = true;
    },
    playStop() {
      // A lesson that could not start has not ended either.
      if (!hasPosition || state.maxDuration - position > END_SECONDS) return;
      const { liveRoomId, rank } = state.room!;
      records.end(liveRoomId);
      const next = state.rooms.find((room) => room.rank === rank! + 1);
      if (next) return gotoRoom(next);
      state.isPlayerStop = state.isShowStopToast = true;
      state.isPlay = state.isLoading = false;
    },
    networkError() {
      fail(isFromNetwork ? failures.network : failures.stuck, RELOAD);
      state.isPlayerStop = true;
      state.isShowExercise = false;
    },
    abnormalHandler(told, code) {
      const isFailure = code === false ? told.code !== 0 : told.code === code;
      if (!isFailure) return;
      if (isFromNetwork) fail(failures.network, RELOAD);
      else fail(failures.damaged, '');
    },
    getUtcTime: (time) => localStorage.setItem('signTime', String(time)),
  };

  function createPlayer(): void {
    player.createPlayer({
      type: isThreeSplit ? 'tss' : 'default',
      streamEl: document.getElementById('listener')!,
      headEl: document.getElementById('js-avatar'),
      events,
    });
  }

  /** The present room, from there. */
  function reStart(pos: number): void {
    const { liveRoomId } = state.room!;
    position = state.seek = pos;
    state.isLoading = true;
    player.reStart({ liveRoomId, pos, ...sourceOf(state.room!, isOffline) });
    onStart();
  }

  /** From where the pupil has left it. Nothing of the room before is true of this one. */
  function gotoRoom(room: Room): void {
    state.room = room;
    state.maxDuration = UNKNOWN_LENGTH;
    state.hasDuration = hasPosition = false;
    createPlayer();
    reStart(records.startOf(room.liveRoomId));
    rememberRoom(lessonId, room.liveRoomId);
  }

  /** Without a lesson to play, the page goes on loading. */
  function start(): void {
    const lesson = readLesson({ lessonId, liveRoomId: getUrlParam('liveRoomId'), isOffline });
    if (!lesson) return;
    state.rooms = lesson.rooms;
    gotoRoom(lesson.first);
  }

  function seek(seconds: number): void {
    if (!state.room) return;
    state.seek = seconds;
    if (state.isPlayerStop) reStart(seconds);
    else player.seek(seconds);
  }

  function playVideo(): void {
    if (!state.room) return;
    state.isPlay = !state.isPlay;
    // After its end the room begins anew; after a failure it goes on.
    if (state.isPlayerStop) reStart(state.isShowStopToast ? 0 : position);
    else if (state.isPlay) player.play();
    else player.pause();
  }

  /** The player has gone down, and a new one goes on where it was. */
  function reloadPlugin(): void {
    if (!mayReload || !state.room) return;
    mayReload = false;
    for (const id of ['listener', 'js-avatar']) document.getElementById(id)?.replaceChildren();
    player.empty();
    createPlayer();
    reStart(position);
    crashPause.start(() => (mayReload = true), CRASH_PAUSE_MS);
  }

  return {
    state,
    start,
    gotoRoom,
    seek,
    playVideo,
    reloadPlugin,
    reloadVideo: (): void => (state.room ? reStart(position) : undefined),
  };
}

export type Playback = ReturnType<typeof usePlayback>;
