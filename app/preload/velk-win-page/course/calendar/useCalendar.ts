// Loads the calendar's data: the days that have lessons, and the lessons of the selected day.
import { reactive, ref } from 'vue';
import { listOf } from '@/enum/answers';
import { $api } from '../../shell/api';
import { loadEndedFiles } from '../../shell/enterClassroom';
import { onPageActive } from '../../shell/pageHooks';
import { answerOf, type LoadStatus, LoadType } from '../answers';
import { dayOfSeconds } from '../lessons/dates';
import { useLessonBell } from '../lessons/lessonBell';
import { cardsOf, type LessonCard, startsOf, type TimeTableData } from '../lessons/lessonCard';
import { usePageMask } from '../pageMask';
import type { MonthRange } from './month';

export function useCalendar() {
  const loadStatus = ref<LoadStatus>('loading');
  const lessonMap = reactive(new Set<string>());
  const selectedDay = ref('');
  const serverToday = ref('');
  const curDayCourseList = ref<LessonCard[]>([]);
  const setLoading = usePageMask();
  let dateRange: MonthRange;
  // The days for which the latest requests were made. Late answers to earlier requests are ignored, failures are not.
  let requestCalendarFlag = '';
  let requestCourseFlag = '';

  async function changeDate(day: string, kind: LoadType = LoadType.REFRESH_LOAD): Promise<void> {
    if (kind === LoadType.REFRESH_LOAD) loadStatus.value = 'loading';
    requestCourseFlag = day;
    const askedAt = performance.now();
    const answer = await answerOf<TimeTableData>($api.getTimeTable({ timePeriod: `${day},${day}` }));
    if (answer && requestCourseFlag !== day) return;
    setLoading(false);
    if (!answer?.lmDateLessonList) {
      if (kind !== LoadType.SILEN_LOAD) loadStatus.value = 'fail';
      return;
    }
    loadStatus.value = 'success';
    const lessons = listOf(answer.lmDateLessonList).at(0) ?? {};
    curDayCourseList.value = cardsOf(lessons);
    if (curDayCourseList.value.length > 0) lessonMap.add(lessons.exactDate ? dayOfSeconds(lessons.exactDate) : day);
    waitForLessons(startsOf(answer), askedAt);
    if (answer.todayDate) serverToday.value = dayOfSeconds(answer.todayDate);
  }

  async function getCourseData(day: string, range: MonthRange, kind: LoadType = LoadType.REFRESH_LOAD): Promise<void> {
    if (kind === LoadType.REFRESH_LOAD) loadStatus.value = 'loading';
    dateRange = range;
    requestCalendarFlag = day;
    const answer = await answerOf<{ classDateList?: string[] }>($api.getCalendarlist({ monthTime: range[2] }));
    if (answer && requestCalendarFlag !== day) return;
    setLoading(false);
    if (!answer?.classDateList) {
      if (kind !== LoadType.SILEN_LOAD) loadStatus.value = 'fail';
      return;
    }
    for (const flagged of listOf(answer.classDateList)) lessonMap.add(flagged);
    // If the pupil has picked another day meanwhile, the list belongs to that day.
    if (selectedDay.value !== day) return;
    // The pupil has come back to the page or asked for the day, so a failure must show.
    if (lessonMap.has(day)) return changeDate(day, kind === LoadType.REFRESH_LOAD ? kind : LoadType.INIT_LOAD);
    curDayCourseList.value = [];
    loadStatus.value = 'success';
  }

  const refreshData = () => changeDate(selectedDay.value);
  const waitForLessons = useLessonBell(() => changeDate(selectedDay.value, LoadType.SILEN_LOAD));

  onPageActive(() => getCourseData(selectedDay.value, dateRange, LoadType.SILEN_LOAD));
  void loadEndedFiles();

  return { loadStatus, lessonMap, selectedDay, serverToday, curDayCourseList, getCourseData, changeDate, refreshData };
}
