// Days and months of the computer's own time zone, as the texts that the services take.
import dayjs, { type Dayjs } from 'dayjs';

const text = (date: Dayjs): string => date.format('YYYY-MM-DD');

export const localToday = (): string => text(dayjs());

export const dayOfSeconds = (seconds: number): string => text(dayjs.unix(seconds));

export type MonthRange = [first: string, last: string, month: string];

export function monthOf(day: string): MonthRange {
  const date = dayjs(day);
  return [text(date.startOf('month')), text(date.endOf('month')), date.format('YYYY-MM')];
}

export const monthTitle = (day: string): string => dayjs(day).format('YYYY年MM月');

/** The first day of the month so many months away. */
export const stepMonth = (day: string, months: number): string => text(dayjs(day).date(1).add(months, 'month'));

/** A blank one carries 0 in both fields. */
export interface Cell {
  id: string | 0;
  text: number;
}

/** Weeks begin on Sunday. */
export function cellsOf(day: string): Cell[] {
  const first = dayjs(day).date(1);
  return [
    ...Array.from({ length: first.day() }, (): Cell => ({ id: 0, text: 0 })),
    ...Array.from({ length: first.daysInMonth() }, (_, n) => ({ id: text(first.date(n + 1)), text: n + 1 })),
  ];
}
