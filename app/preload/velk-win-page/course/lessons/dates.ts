// Days in the computer's time zone, in the form "YYYY-MM-DD" that the services expect.
import dayjs, { type Dayjs } from 'dayjs';

/** Weeks begin on Sunday. */
export const WEEKDAYS = '日一二三四五六';

export const dayId = (day: Dayjs): string => day.format('YYYY-MM-DD');

export const localToday = (): string => dayId(dayjs());

export const dayOfSeconds = (seconds: number): string => dayId(dayjs.unix(seconds));

const numbersIn = (text: string, form: RegExp): number[] | undefined => form.exec(text)?.slice(1).map(Number);

/**
 * Returns the times, in milliseconds, that a text such as "19:00-20:00" or "1月3日 19:00" can mean. Only such texts of
 * the services tell when a lesson begins. They leave out the year, so it can be the one of `day` or the next.
 */
export function startsIn(text: string, day: string): number[] {
  const time = numbersIn(text, /(\d{1,2}):(\d\d)/);
  if (!time) return [];
  const [year, ...monthAndDate] = day.split('-').map(Number);
  const [month, date] = numbersIn(text, /(\d{1,2})月(\d{1,2})日/) ?? monthAndDate;
  return [year, year + 1].map((one) => new Date(one, month - 1, date, time[0], time[1]).getTime());
}
