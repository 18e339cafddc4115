// Lessons have the school's days and times of day, wherever the pupil is.
import dayjs, { type Dayjs } from 'dayjs';
import timezone from 'dayjs/plugin/timezone';
import utc from 'dayjs/plugin/utc';
import { settings } from './settings';

dayjs.extend(utc);
dayjs.extend(timezone);

const { timeZone } = settings;

/** Swedish writes dates as ISO 8601 does. */
const clock = new Intl.DateTimeFormat('sv-SE', { timeZone, dateStyle: 'short', timeStyle: 'medium' });

/**
 * Returns the date and time that the school's clocks show at this moment, in milliseconds since 1970. `tz` of `dayjs` is
 * no use here: it is an hour off for times that the computer's own clocks skip in spring.
 */
export function atSchool(moment: number): Dayjs {
  const time = dayjs.utc(moment);
  return time.isValid() ? dayjs.utc(clock.format(moment)) : time;
}

/** Returns the moment at which the school's clocks show this date and time, such as "2026-01-03 19:00". */
export const momentAtSchool = (shown: string): number => dayjs.tz(shown, timeZone).valueOf();
