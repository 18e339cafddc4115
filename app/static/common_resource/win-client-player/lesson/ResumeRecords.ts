// Remembers how far each room of a lesson has been watched, so that it continues from there.
import { store, storedRecord, StorageKey } from '@kit/playback/storage';
import { getUrlParam } from '@kit/query';

/** A position in the first seconds is not kept: the pupil can watch so little again. */
const SHORT = 14;
const MOST_RECORDS = 20;
/** A video that stops this close to its end counts as watched. */
export const END_SECONDS = 3;

interface Watched {
  totalTime: number;
  played: number;
}

export class ResumeRecords {
  private readonly records = storedRecord(StorageKey.watched) as Partial<Record<string, Watched>>;
  /** The second in the page's address, at which the first room starts. Later rooms start at their own positions. */
  private asked = Number(getUrlParam('signtime'));

  constructor(private readonly lessonId: string | null) {}

  private keyOf = (roomId: number): string => `${this.lessonId}${roomId}`;

  /** Returns the second at which the room starts. */
  startOf(roomId: number): number {
    const key = this.keyOf(roomId);
    const keys = Object.keys(this.records);
    const oldest = keys.find((one) => one !== key);
    if (keys.length > MOST_RECORDS && oldest) delete this.records[oldest];

    const { asked } = this;
    this.asked = 0;
    if (asked > SHORT) return Math.floor(asked);
    const { played = 0, totalTime = 0 } = this.records[key] ?? {};
    return played > SHORT && totalTime - played > END_SECONDS ? Math.floor(played) : 0;
  }

  note(roomId: number, position: number, totalTime: number): void {
    this.records[this.keyOf(roomId)] = { totalTime, played: position };
    if (position > SHORT) store(StorageKey.watched, this.records);
  }

  /** Marks the room as watched, even if its last position is a little before the end. */
  end(roomId: number, totalTime: number): void {
    this.records[this.keyOf(roomId)] = { totalTime, played: totalTime };
    store(StorageKey.watched, this.records);
  }
}
