// Which recordings a lesson has, and with which of them it begins.
import { isRecord, store, storedRecord, StorageKey } from '@kit/playback/storage';
import { sortBy } from 'lodash-es';

export interface Room {
  liveRoomId: number;
  /** 1 is the class itself, 2 the tutor's room before it, 3 the one after it. */
  liveStage?: number;
  liveRoomName?: string;
  /** The video on disk. */
  path?: string;
  /** Streams, in groups that lead to the same video. */
  url?: unknown;
  /** The place in which it is played. */
  rank?: number;
}

/** The last room of each lesson, by the lesson's id and "last". */
const LAST_ROOMS = 'last_live_room_id_list';

const rankOfStage: Partial<Record<number, number>> = { 2: 1, 1: 2, 3: 3 };

export const sortPlayback = (rooms: readonly Room[]): Room[] =>
  sortBy(
    rooms.map((room) => ({ ...room, rank: rankOfStage[room.liveStage ?? 0] })),
    ({ rank }) => rank ?? Infinity,
  );

export const rememberRoom = (lessonId: string | null, roomId: number): void =>
  store(LAST_ROOMS, { ...storedRecord(LAST_ROOMS), [`${lessonId}last`]: roomId });

/** What the record player is given. Without network that is the video on disk, whatever else the room has. */
export function sourceOf({ path = '', url }: Room, isOffline: boolean): { url: string; urlList: unknown[] } {
  const groups: unknown[] = !isOffline && Array.isArray(url) ? url : [];
  const first = [groups[0]].flat()[0];
  return typeof first === 'string' ? { url: first, urlList: groups } : { url: path, urlList: [] };
}

interface Asked {
  lessonId: string | null;
  /** The room that the page's address names. */
  liveRoomId: string | null;
  isOffline: boolean;
}

/** The rooms in the order in which they are played, and the one to begin with; nothing when no lesson is to be played. */
export function readLesson({ lessonId, liveRoomId, isOffline }: Asked): { rooms: Room[]; first: Room } | undefined {
  const lesson = storedRecord(StorageKey.opening);
  if (Object.keys(lesson).length === 0) return undefined;
  const all = Array.isArray(lesson.files) ? (lesson.files.filter(isRecord) as unknown as Room[]) : [];
  // Of a lesson's rooms the client may have kept only the class itself; the others would end in a failure.
  const playable = all.filter((room) => sourceOf(room, isOffline).url);
  const files = playable.length > 0 ? playable : all;
  if (files.length === 0) {
    const only = { ...lesson, liveRoomId: Number(lesson.liveRoomId ?? 0) };
    return { rooms: [only], first: only };
  }
  const rooms = sortPlayback(files);
  const withId = (id: unknown): Room | undefined =>
    id === null || id === undefined || id === 0 || id === ''
      ? undefined
      : rooms.find((room) => Number(room.liveRoomId) === Number(id));
  const first =
    withId(liveRoomId) ??
    withId(storedRecord(LAST_ROOMS)[`${lessonId}last`]) ??
    rooms.find(({ liveStage }) => liveStage === 1) ??
    rooms.find((room) => room.liveRoomId === files[0].liveRoomId)!;
  return { rooms, first };
}
