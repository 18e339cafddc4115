// Formats dates at the school for the pages about recorded lessons.
import { atSchool } from '@kit/schoolClock';
import { WEEKDAYS } from './dates';

const LAST_SECOND = 2 ** 32 - 1;

/** Replaces the first run of each letter, whatever its length, by at least two digits. */
export function formatTimestamp(value: number | undefined, pattern = 'yyyy-mm-dd hh:ii:ss'): string {
  if (!value) return '';
  const date = atSchool(value > LAST_SECOND ? value : value * 1000);
  const parts = {
    y: date.year(),
    m: date.month() + 1,
    d: date.date(),
    h: date.hour(),
    i: date.minute(),
    s: date.second(),
  };
  return Object.entries(parts).reduce(
    (text, [letter, part]) => text.replace(new RegExp(`${letter}+`, 'i'), String(part).padStart(2, '0')),
    pattern,
  );
}

export const weekdayChar = (milliseconds: number): string => WEEKDAYS[atSchool(milliseconds).day()];
