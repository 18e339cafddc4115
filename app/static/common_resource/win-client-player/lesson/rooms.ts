// Reads which recordings a lesson has, and with which one it starts.
import { listOf, withNumbers } from '@/enum/answers';
import { isRecord, store, storedRecord, StorageKey } from '@kit/playback/storage';
import { sortBy } from 'lodash-es';

export interface Room {
  liveRoomId: number;
  /** 1 is the class itself, 2 the tutor's room before it, 3 the one after it. */
  liveStage?: number;
  liveRoomName?: string;
  /** The path of the video on disk. */
  path?: string;
  /** Addresses of streams, in groups for the same video. */
  url?: unknown;
  /** The room's place in the order in which the rooms are played. */
  rank?: number;
}

const rankOfStage: Partial<Record<number, number>> = { 2: 1, 1: 2, 3: 3 };

export const sortPlayback = (rooms: readonly Room[]): Room[] =>
  sortBy(
    rooms.map((room) => ({ ...room, rank: rankOfStage[room.liveStage ?? 0] })),
    ({ rank }) => rank ?? Infinity,
  );

export const rememberRoom = (lessonId: string | null, roomId: number): void =>
  store(StorageKey.lastRooms, { ...storedRecord(StorageKey.lastRooms), [`${lessonId}last`]: roomId });

/** Returns what the record player gets. Without a network, that is only the video on disk. */
export function sourceOf({ path = '', url }: Room, isOffline: boolean): { url: string; urlList: unknown[] } {
  const groups = isOffline ? [] : listOf(url);
  const [first] = typeof groups[0] === 'string' ? groups : listOf(groups[0]);
  return typeof first === 'string' ? { url: first, urlList: groups } : { url: path, urlList: [] };
}

interface Asked {
  lessonId: string | null;
  /** The room in the page's address. */
  liveRoomId: string | null;
  isOffline: boolean;
}

/** Returns the rooms in playing order and the one to start with, or undefined if there is no lesson to play. */
export function readLesson({ lessonId, liveRoomId, isOffline }: Asked): { rooms: Room[]; first: Room } | undefined {
  // The school's page writes this entry from the answers of its services.
  const lesson = withNumbers(storedRecord(StorageKey.opening));
  if (Object.keys(lesson).length === 0) return undefined;
  const all = listOf(lesson.files as Room[]).filter(isRecord);
  // The client may have stored only some of the rooms, usually the class itself. The others could not be played.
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
    withId(storedRecord(StorageKey.lastRooms)[`${lessonId}last`]) ??
    rooms.find(({ liveStage }) => liveStage === 1) ??
    rooms.find((room) => room.liveRoomId === files[0].liveRoomId)!;
  return { rooms, first };
}
