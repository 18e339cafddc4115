// The months that the calendar draws and requests.
import dayjs from 'dayjs';
import { dayId } from '../lessons/dates';

export type MonthRange = [first: string, last: string, month: string];

export function monthOf(day: string): MonthRange {
  const date = dayjs(day);
  return [dayId(date.startOf('month')), dayId(date.endOf('month')), date.format('YYYY-MM')];
}

export const monthTitle = (day: string): string => dayjs(day).format('YYYY年MM月');

/** Returns the first day of the month that is `months` months away. */
export const stepMonth = (day: string, months: number): string => dayId(dayjs(day).date(1).add(months, 'month'));

/** A blank cell has 0 in both fields. */
export interface Cell {
  id: string | 0;
  text: number;
}

/** Weeks begin on Sunday. */
export function cellsOf(day: string): Cell[] {
  const first = dayjs(day).date(1);
  return [
    ...Array.from({ length: first.day() }, (): Cell => ({ id: 0, text: 0 })),
    ...Array.from({ length: first.daysInMonth() }, (_, n) => ({ id: dayId(first.date(n + 1)), text: n + 1 })),
  ];
}
