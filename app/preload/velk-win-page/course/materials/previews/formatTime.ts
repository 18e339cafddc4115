/**
 * Turns a number of seconds into clock text; minutes and seconds wrap at sixty, and fractions are
 * dropped.
 */
const twoDigits = (count: number): string => String(Math.floor(count) % 60).padStart(2, '0');

/** "01:15", or "1:02:05" from an hour on. */
export function formatTime(seconds: number): string {
  const hours = Math.floor(seconds / 3600);
  return `${hours > 0 ? `${hours}:` : ''}${twoDigits(seconds / 60)}:${twoDigits(seconds)}`;
}
