// The fifteen days around today, with their lessons.
import type { Dayjs } from 'dayjs';
import { listOf } from '@/enum/answers';
import { atSchool } from '@kit/schoolClock';
import { dayId, dayOfSeconds, WEEKDAYS } from '../../lessons/dates';
import { cardsOf, type LessonCard, type TimeTableData } from '../../lessons/lessonCard';

export interface CalendarDay {
  /** "YYYY-MM-DD" */
  id: string;
  week: string;
  date: string;
  fullDateName: string;
  fullWeekName: string;
  isToday: boolean;
  lessonList: LessonCard[];
}

export type DayMap = Map<string, LessonCard[]>;

const DAYS_AROUND = 7;

export const todayOf = ({ todayDate }: TimeTableData): Dayjs => atSchool(1000 * Number(todayDate) || Date.now());

export function dayMapOf({ lmDateLessonList }: TimeTableData): DayMap {
  const dated = listOf(lmDateLessonList).filter(({ exactDate }) => Number(exactDate));
  return new Map(dated.map((day) => [dayOfSeconds(day.exactDate!), cardsOf(day)]));
}

/** Weeks begin on Sunday here. Looking at the day before makes a Sunday belong to the week that it ends. */
function weekPrefix(day: Dayjs, today: Dayjs): string {
  const eve = day.subtract(1, 'day');
  if (eve.isBefore(today, 'week')) return '上';
  return eve.isAfter(today, 'week') ? '下' : '';
}

export function calendarDaysOf(today: Dayjs, dayMap: DayMap): CalendarDay[] {
  return Array.from({ length: 2 * DAYS_AROUND + 1 }, (_, n) => {
    const day = today.add(n - DAYS_AROUND, 'day');
    const [id, week] = [dayId(day), WEEKDAYS[day.day()]];
    const [isToday, isThisYear] = [n === DAYS_AROUND, day.year() === today.year()];
    return {
      ...{ id, week, isToday },
      date: isToday ? '今' : isThisYear ? day.format('DD') : id,
      fullDateName: day.format(isThisYear ? 'M月DD日' : 'YYYY年M月DD日'),
      fullWeekName: isToday ? '今天' : `${weekPrefix(day, today)}周${week}`,
      lessonList: dayMap.get(id) ?? [],
    };
  });
}
