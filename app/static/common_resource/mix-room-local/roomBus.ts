import mitt from 'mitt';
import { onScopeDispose } from 'vue';

/** What covers the two pictures. With "living", nothing covers them. */
export const PlayStatus = {
  loadCourseware: { imgClass: 'loading-courseware', textClass: '', msg: '正在加载中...' },
  living: undefined,
  loadFail: { imgClass: 'load-fail', textClass: 'load-fail', msg: '页面加载失败，请重新加载~' },
} as const;
export type PlayStatus = (typeof PlayStatus)[keyof typeof PlayStatus];

type RoomEvents = {
  CHANGE_PLAY_STATUS: PlayStatus;
  /** Sent by the help panel. The lesson pauses for a moment. */
  KEJIAN_REFRESH: undefined;
  /** Sent by a reload button. The lesson gets a new player. */
  TEACHER_VIDEO_REFRESH: undefined;
};

export const roomBus = mitt<RoomEvents>();

/** Listens as long as the calling component lives. */
export function onRoomEvent<Name extends keyof RoomEvents>(name: Name, listener: (data: RoomEvents[Name]) => void) {
  roomBus.on(name, listener);
  onScopeDispose(() => roomBus.off(name, listener));
}
