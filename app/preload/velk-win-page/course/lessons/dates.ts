// Days at the school, in the form "YYYY-MM-DD" that the services expect.
import type { Dayjs } from 'dayjs';
import { atSchool, momentAtSchool } from '@kit/schoolClock';

/** Weeks begin on Sunday. */
export const WEEKDAYS = '日一二三四五六';

export const dayId = (day: Dayjs): string => day.format('YYYY-MM-DD');

/** `moment` is in milliseconds since 1970. */
export const dayOf = (moment: number): string => dayId(atSchool(moment));

export const schoolToday = (): string => dayOf(Date.now());

export const dayOfSeconds = (seconds: number): string => dayOf(1000 * seconds);

const numbersIn = (text: string, form: RegExp): number[] | undefined => form.exec(text)?.slice(1).map(Number);

/**
 * Returns the times, in milliseconds, that a text such as "19:00-20:00" or "1月3日 19:00" can mean. Only such texts of
 * the services tell when a lesson begins. They leave out the year, so it can be the one of `day` or the next.
 */
export function startsIn(text: string, day: string): number[] {
  const [time] = /\d{1,2}:\d\d/.exec(text) ?? [];
  if (!time) return [];
  const [year, ...monthAndDate] = day.split('-').map(Number);
  const [month, date] = numbersIn(text, /(\d{1,2})月(\d{1,2})日/) ?? monthAndDate;
  return [year, year + 1].map((one) => momentAtSchool(`${one}-${month}-${date} ${time}`));
}

/** Returns the next time, in milliseconds, at which another day begins. */
export const midnightAfter = (moment: number): number => momentAtSchool(`${dayOf(moment)} 24:00`);
