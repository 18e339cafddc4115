// Marks that a pupil sets in a lesson, to look at those places again. The school keeps them.

/** What the school's upload service tells of a picture. */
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

/** By `titletype`. */
export const LABELS = ['无标签', '很重要', '我没懂'] as const;

/** Hours only where there are any. */
export function formatMarkTime(seconds: number): string {
  const whole = Math.floor(seconds);
  const parts = [Math.floor(whole / 60) % 60, whole % 60];
  if (whole >= 3600) parts.unshift(Math.floor(whole / 3600));
  return parts.map((part) => String(part).padStart(2, '0')).join(':');
}
