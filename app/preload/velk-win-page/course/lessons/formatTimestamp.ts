// Formats dates for the pages about recorded lessons.
import { WEEKDAYS } from './dates';

const LAST_SECOND = 2 ** 32 - 1;

/** Replaces the first run of each letter, whatever its length, by at least two digits. */
export function formatTimestamp(value: number | undefined, pattern = 'yyyy-mm-dd hh:ii:ss'): string {
  if (!value) return '';
  const date = new Date(value > LAST_SECOND ? value : value * 1000);
  const parts = {
    y: date.getFullYear(),
    m: date.getMonth() + 1,
    d: date.getDate(),
    h: date.getHours(),
    i: date.getMinutes(),
    s: date.getSeconds(),
  };
  return Object.entries(parts).reduce(
    (text, [letter, part]) => text.replace(new RegExp(`${letter}+`, 'i'), String(part).padStart(2, '0')),
    pattern,
  );
}

export const weekdayChar = (milliseconds: number): string => WEEKDAYS[new Date(milliseconds).getDay()];
