// Plays the lesson: decides which room plays and from where, and handles its end and its failures.
import { END_SECONDS } from '@kit/playback/lessons';
import { SKIPPED_DAMAGE } from '@kit/playback/texts';
import { getUrlParam } from '@kit/query';
import { useTimer } from '@kit/scope';
import { GLOBAL_VUE } from '@kit/widgets/base/bus';
import { show } from '@kit/widgets/toast/toast';
import { computed, reactive, ref } from 'vue';
import { isOffline, isThreeSplit } from '../globals';
import { ResumeRecords } from '../lesson/ResumeRecords';
import { readLesson, rememberRoom, type Room, sourceOf } from '../lesson/rooms';
import type { PlayerHandlers, RecordPlayer } from '../recordPlayer/RecordPlayer';

/** Used as the length until the player reports the real one. */
const UNKNOWN_LENGTH = 3600;
const CRASH_PAUSE_MS = 5000;
const IN_CLASS = 1;

const RELOAD = '刷新';
/** The message for each failure, and the button that may help. */
const failures = {
  network: { text: '视频播放失败，请刷新重试', button: RELOAD },
  damaged: { text: '该文件被损坏，请删除该文件并重新缓存', button: '' },
  stuck: { text: '系统出现异常，请刷新重试', button: RELOAD },
};

/** "loading" also means buffering. After "ended" or a failure, playing or seeking starts the room again. */
type Phase = 'loading' | 'playing' | 'paused' | 'ended' | { failed: keyof typeof failures };

/** `onStart` runs at each start of a video, because the player then returns to its normal speed. */
export function usePlayback(player: RecordPlayer, onStart: () => void) {
  const lessonId = getUrlParam('lessonId');
  const isFromNetwork = /^https?:/i.test(getUrlParam('lessonVideo') ?? '');
  const records = new ResumeRecords(lessonId);
  const state = reactive({
    /** In playing order. */
    rooms: [] as Room[],
    room: undefined as Room | undefined,
    phase: ref<Phase>('loading'),
    maxDuration: UNKNOWN_LENGTH,
    hasDuration: false,
    /** The position that the page shows: the player's, or the one that the pupil is choosing. */
    seek: 0,
    /** The pupil is choosing a position. Meanwhile the player's own position is not shown. */
    isChoosing: false,
  });
  const failure = computed(() => (typeof state.phase === 'object' ? failures[state.phase.failed] : undefined));
  /** True for the class itself. The tutor's rooms have no chat and no answer cards. */
  const isClass = computed(() => (state.room?.liveStage ?? IN_CLASS) === IN_CLASS);
  /** The player's last position, or the one to which the pupil has sent it. */
  let position = 0;
  /** The player has reported a position in this room. Before that, a stop does not count as the end. */
  let hasPosition = false;
  /** The video has played since its last start. Before that, it only reports where it was told to start. */
  let hasPlayed = false;
  let mayReload = true;
  const crashPause = useTimer();

  const events: PlayerHandlers = {
    playStart() {
      hasPlayed = true;
      // A paused player starts nothing: this was on its way when the pupil paused the lesson.
      if (state.phase !== 'paused') state.phase = 'playing';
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
      if (hasPlayed) records.note(state.room!.liveRoomId, now, state.maxDuration);
    },
    buffering() {
      if (state.phase === 'playing') state.phase = 'loading';
    },
    playStop() {
      // A lesson that could not start has not ended.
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
      // "damaged" tells the pupil to delete the lesson, which is wrong if it has played or the disk does not answer.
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

  /** Starts the current room from this position. */
  function reStart(pos: number): void {
    const { liveRoomId } = state.room!;
    position = state.seek = pos;
    state.phase = 'loading';
    hasPlayed = false;
    player.reStart({ liveRoomId, pos, ...sourceOf(state.room!, isOffline) });
    onStart();
  }

  /** Starts a room where the pupil has left it, and resets everything that was known about the last room. */
  function gotoRoom(room: Room): void {
    state.room = room;
    if (!isClass.value) GLOBAL_VUE.emit('clear_chat_record');
    state.maxDuration = UNKNOWN_LENGTH;
    state.hasDuration = hasPosition = false;
    createPlayer();
    reStart(records.startOf(room.liveRoomId));
    rememberRoom(lessonId, room.liveRoomId);
  }

  /** Without a lesson to play, the page stays in "loading". */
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
    // After its end the room starts from the beginning; after a failure it continues.
    if (isOver()) return reStart(state.phase === 'ended' ? 0 : position);
    const isPaused = state.phase === 'paused';
    state.phase = isPaused ? 'playing' : 'paused';
    if (isPaused) player.play();
    else player.pause();
  }

  /** Replaces a crashed player with a new one that continues at the same position. */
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
    /** The message for the room's failure, if there is one. */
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
