// Days in the computer's time zone, in the form "YYYY-MM-DD" that the services expect.
import dayjs, { type Dayjs } from 'dayjs';

/** Weeks begin on Sunday. */
export const WEEKDAYS = '日一二三四五六';

export const dayId = (day: Dayjs): string => day.format('YYYY-MM-DD');

export const localToday = (): string => dayId(dayjs());

export const dayOfSeconds = (seconds: number): string => dayId(dayjs.unix(seconds));
