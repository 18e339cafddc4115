// Remembers how far each room of a lesson has been watched, so that it continues from there.
import { END_SECONDS } from '@kit/playback/lessons';
import { store, storedRecord, StorageKey } from '@kit/playback/storage';
import { getUrlParam } from '@kit/query';

/** A position in the first seconds is not kept: the pupil can watch so little again. */
const SHORT = 14;

interface Watched {
  totalTime: number;
  /** Lists show this as the watched share. Once the room has been watched to its end, it stays at the whole length. */
  played: number;
  /** Where the pupil is in a room that is being watched again. */
  position?: number;
}

const isWhole = ({ played, totalTime }: Watched): boolean => totalTime - played <= END_SECONDS;

export class ResumeRecords {
  private readonly records = storedRecord(StorageKey.watched) as Partial<Record<string, Watched>>;
  /** The second in the page's address, at which the first room starts. Later rooms start at their own positions. */
  private asked = Number(getUrlParam('signtime'));

  constructor(private readonly lessonId: string | null) {}

  private keyOf = (roomId: number): string => `${this.lessonId}${roomId}`;

  /** Returns the second at which the room starts. */
  startOf(roomId: number): number {
    const { asked } = this;
    this.asked = 0;
    if (asked > SHORT) return Math.floor(asked);
    const { played = 0, totalTime = 0, position = played } = this.records[this.keyOf(roomId)] ?? {};
    return position > SHORT && totalTime - position > END_SECONDS ? Math.floor(position) : 0;
  }

  note(roomId: number, position: number, totalTime: number): void {
    const key = this.keyOf(roomId);
    const before = this.records[key];
    this.records[key] =
      before && isWhole(before) ? { totalTime, played: totalTime, position } : { totalTime, played: position };
    if (position > SHORT) store(StorageKey.watched, this.records);
  }

  /** Marks the room as watched, even if its last position is a little before the end. */
  end(roomId: number, totalTime: number): void {
    this.records[this.keyOf(roomId)] = { totalTime, played: totalTime };
    store(StorageKey.watched, this.records);
  }
}
