// @vitest-environment jsdom
// Pupils live in many time zones. All of them see the school's days and times of day.
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { mountPage } from '@test/support/homePages';
import CourseCalendar from './calendar/CourseCalendar.vue';
import StudyCenter from './studyCenter/StudyCenter.vue';

const atSchool = (shown: string): number => Date.parse(`${shown}+08:00`);

/** The service names days by the midnight at which they begin at the school. */
const lessonsOn = (day: string, ...names: string[]) => ({
  exactDate: atSchool(`${day}T00:00`) / 1000,
  lmLessonList: names.map((subTitle) => ({ lmCardInfo: { subTitle, timeTitle: '02:30-03:30' } })),
});

describe.each(['Asia/Shanghai', 'Asia/Kolkata', 'America/New_York', 'Pacific/Kiritimati'])('in %s', (zone) => {
  /** In New York the clocks skip the hour after two o'clock on this day. */
  const today = '2024-03-10';

  async function open(page: object, ...days: object[]) {
    vi.stubEnv('TZ', zone);
    onTestFinished(() => void vi.unstubAllEnvs());
    vi.setSystemTime(atSchool(`${today}T02:28`));
    const opened = await mountPage(page, {
      lmclasstimetable: () => ({ todayDate: Date.now() / 1000, lmDateLessonList: days }),
      lmalltimetable: { classDateList: [today] },
    });
    /** Returns how often the page has loaded by then, without the first time. */
    const loadsUntil = async (time: string): Promise<number> => {
      await opened.pass(atSchool(time) - Date.now());
      return opened.asked('lmclasstimetable').length - 1;
    };
    return { ...opened, loadsUntil };
  }

  test('the timetable has each lesson on its day, and loads when it begins and at midnight', async () => {
    const page = await open(StudyCenter, lessonsOn(today, '今天的课'), lessonsOn('2024-03-11', '明天的课'));
    expect(page.text('.day-group h3, .lesson-card h4')).toBe('3月10日 今天|今天的课|3月11日 周一|明天的课');
    const selected = () => page.all('.day[aria-pressed=true]').map(({ id }) => id);
    expect(selected()).toEqual([today]);
    expect(await page.loadsUntil(`${today}T02:29:59`)).toBe(0);
    expect(await page.loadsUntil(`${today}T02:30:30`)).toBe(1);
    expect(await page.loadsUntil(`${today}T23:59:59`)).toBe(1);
    expect(await page.loadsUntil('2024-03-11T00:00:30')).toBe(2);
    expect(page.text('.day-group h3')).toBe('3月10日 上周日|3月11日 今天');
    expect(selected()).toEqual(['2024-03-11']);
  });

  test('the calendar opens today, loads when its lesson begins, and marks the next day after midnight', async () => {
    const page = await open(CourseCalendar, lessonsOn(today, '今天的课'));
    expect(page.asked('lmclasstimetable')).toMatchObject([{ timePeriod: `${today},${today}` }]);
    expect(page.text('.day.today, .day:has(.flag), .lesson-card h4')).toBe('今|今天的课');
    expect(await page.loadsUntil(`${today}T02:30:30`)).toBe(1);
    expect(await page.loadsUntil('2024-03-11T00:00:30')).toBe(2);
    expect(page.all('.day.today').map(({ ariaLabel }) => ariaLabel)).toEqual(['2024-03-11']);
  });
});
