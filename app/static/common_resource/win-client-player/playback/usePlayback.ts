// The lesson's life in the page: which room plays, where it is, and how it ends or fails.
import { SKIPPED_DAMAGE } from '@kit/playback/texts';
import { getUrlParam } from '@kit/query';
import { useTimer } from '@kit/scope';
import { GLOBAL_VUE } from '@kit/widgets/base/bus';
import { show } from '@kit/widgets/toast/toast';
import { computed, reactive, ref } from 'vue';
import { isOffline, isThreeSplit } from '../globals';
import { END_SECONDS, ResumeRecords } from '../lesson/ResumeRecords';
import { readLesson, rememberRoom, type Room, sourceOf } from '../lesson/rooms';
import type { PlayerHandlers, RecordPlayer } from '../recordPlayer/RecordPlayer';

/** Counts as the length until the player has told it. */
const UNKNOWN_LENGTH = 3600;
const CRASH_PAUSE_MS = 5000;
const IN_CLASS = 1;

const RELOAD = '刷新';
/** What the pupil is told, and the button that may help. */
const failures = {
  network: { text: '视频播放失败，请刷新重试', button: RELOAD },
  damaged: { text: '该文件被损坏，请删除该文件并重新缓存', button: '' },
  stuck: { text: '系统出现异常，请刷新重试', button: RELOAD },
};

/** "loading" is also a wait on the way. What would go on with a room that has failed or ended starts it again. */
type Phase = 'loading' | 'playing' | 'paused' | 'ended' | { failed: keyof typeof failures };

/** `onStart` comes with each start: a player begins at its usual speed. */
export function usePlayback(player: RecordPlayer, onStart: () => void) {
  const lessonId = getUrlParam('lessonId');
  const isFromNetwork = /^https?:/i.test(getUrlParam('lessonVideo') ?? '');
  const records = new ResumeRecords(lessonId);
  const state = reactive({
    /** In the order in which they are played. */
    rooms: [] as Room[],
    room: undefined as Room | undefined,
    phase: ref<Phase>('loading'),
    maxDuration: UNKNOWN_LENGTH,
    hasDuration: false,
    /** What the page shows: where the player is, or where the pupil is about to go. */
    seek: 0,
    /** The pupil is choosing a position; the player's own is not shown meanwhile. */
    isChoosing: false,
  });
  const failure = computed(() => (typeof state.phase === 'object' ? failures[state.phase.failed] : undefined));
  /** The chat and the answer cards belong to the class itself, not to its tutor's rooms. */
  const isClass = computed(() => (state.room?.liveStage ?? IN_CLASS) === IN_CLASS);
  /** Where the player was last, or where the pupil has sent it. */
  let position = 0;
  /** The room has told a position of its own. Before that, its end is none. */
  let hasPosition = false;
  let mayReload = true;
  const crashPause = useTimer();

  const events: PlayerHandlers = {
    playStart() {
      state.phase = 'playing';
    },
    getMaxDulation(seconds) {
      state.maxDuration = seconds;
      state.hasDuration = true;
    },
    timeUpdate(now) {
      position = now;
      hasPosition = true;
      if (!state.isChoosing) state.seek = now;
      if (isClass.value) GLOBAL_VUE.emit('update_chat_record', now);
      records.note(state.room!.liveRoomId, now, state.maxDuration);
    },
    buffering() {
      if (state.phase === 'playing') state.phase = 'loading';
    },
    playStop() {
      // A lesson that could not start has not ended either.
      if (!hasPosition || state.maxDuration - position > END_SECONDS) return;
      const { liveRoomId, rank } = state.room!;
      records.end(liveRoomId, state.maxDuration);
      const next = state.rooms.find((room) => room.rank === rank! + 1);
      if (next) return gotoRoom(next);
      state.phase = 'ended';
    },
    networkError() {
      state.phase = { failed: isFromNetwork ? 'network' : 'stuck' };
    },
    abnormalHandler(told, code) {
      const isFailure = code === false ? told.code !== 0 : told.code === code;
      if (!isFailure) return;
      // A lesson that has played, or whose disk does not answer, is not to be deleted for that.
      const mayBeWhole = hasPosition || told.isSilent;
      state.phase = { failed: isFromNetwork ? 'network' : mayBeWhole ? 'stuck' : 'damaged' };
    },
    damaged: () => show({ content: SKIPPED_DAMAGE, container: document.querySelector('.video-area'), type: 2 }),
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
    state.phase = 'loading';
    player.reStart({ liveRoomId, pos, ...sourceOf(state.room!, isOffline) });
    onStart();
  }

  /** From where the pupil has left it. Nothing of the room before is true of this one. */
  function gotoRoom(room: Room): void {
    state.room = room;
    if (!isClass.value) GLOBAL_VUE.emit('clear_chat_record');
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

  const isOver = (): boolean => state.phase === 'ended' || failure.value !== undefined;

  function seek(seconds: number): void {
    if (!state.room) return;
    position = state.seek = seconds;
    if (isOver()) reStart(seconds);
    else player.seek(seconds);
  }

  function playVideo(): void {
    if (!state.room) return;
    // After its end the room begins anew; after a failure it goes on.
    if (isOver()) return reStart(state.phase === 'ended' ? 0 : position);
    const isPaused = state.phase === 'paused';
    state.phase = isPaused ? 'playing' : 'paused';
    if (isPaused) player.play();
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
    /** Of the room, when it has failed. */
    failure,
    isClass,
    start,
    gotoRoom,
    seek,
    playVideo,
    reloadPlugin,
    reloadVideo: (): void => (state.room ? reStart(position) : undefined),
  };
}

export type Playback = ReturnType<typeof usePlayback>;
