// Marks that a pupil sets in a lesson, to look at those places again. The school keeps them.
import { formatMinSec } from '@kit/formatMinSec';

/** What the school's upload service returns for a picture. */
export type UploadedPicture = { url: string } & Record<string, unknown>;

export type LabelNumber = 0 | 1 | 2;

export interface Mark {
  titletype: LabelNumber;
  title: string;
  pictures?: UploadedPicture;
  /** Seconds from the lesson's start. */
  signtime: number;
  signtype: 0;
}

/** The index is the mark's `titletype`. */
export const LABELS = ['无标签', '很重要', '我没懂'] as const;

/** Writes hours only from one hour on. */
export function formatMarkTime(seconds: number): string {
  const withinHour = formatMinSec(seconds % 3600);
  return seconds < 3600 ? withinHour : `${String(Math.floor(seconds / 3600)).padStart(2, '0')}:${withinHour}`;
}
