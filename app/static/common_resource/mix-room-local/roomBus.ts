import mitt from 'mitt';
import { onScopeDispose } from 'vue';

/** What lies over the two pictures. While the lesson is "living", nothing does. */
export const PlayStatus = {
  loadCourseware: { imgClass: 'loading-courseware', textClass: '', msg: '正在加载中...' },
  living: undefined,
  loadFail: { imgClass: 'load-fail', textClass: 'load-fail', msg: '页面加载失败，请重新加载~' },
} as const;
export type PlayStatus = (typeof PlayStatus)[keyof typeof PlayStatus];

type RoomEvents = {
  CHANGE_PLAY_STATUS: PlayStatus;
  /** From the help panel: a short pause. */
  KEJIAN_REFRESH: undefined;
  /** From a reload button: a new player. */
  TEACHER_VIDEO_REFRESH: undefined;
};

export const roomBus = mitt<RoomEvents>();

/** Listens as long as the calling component lives. */
export function onRoomEvent<Name extends keyof RoomEvents>(name: Name, listener: (data: RoomEvents[Name]) => void) {
  roomBus.on(name, listener);
  onScopeDispose(() => roomBus.off(name, listener));
}
