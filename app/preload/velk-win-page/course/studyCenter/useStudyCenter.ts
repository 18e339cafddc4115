// Loads the two columns of the study centre, and derives the state of the whole page.
import { computed, ref, shallowRef } from 'vue';
import { isList } from '@/enum/answers';
import { $api } from '../../shell/api';
import { onPageActive, onPageOffline } from '../../shell/pageHooks';
import { answerOf, type LoadStatus, LoadType } from '../answers';
import { usePageMask } from '../pageMask';
import { useCourseList } from './courses/useCourseList';
import { useLessonBell } from '../lessons/lessonBell';
import { startsOf, type TimeTableData } from '../lessons/lessonCard';

export function useStudyCenter() {
  const pageLoadStatus = ref<LoadStatus>('success');
  const isOnline = ref(true);
  const timeTableLoad = ref<LoadStatus>('success');
  const timeTableData = shallowRef<TimeTableData>({});
  const courses = useCourseList();
  const setLoading = usePageMask();
  let starts = 0;

  const cacheBtnVisible = computed(() => courses.configFilterData.value.lmJumpInfo?.lmLocalVideo?.isHide !== 1);

  async function getTimeTableData(kind: LoadType = LoadType.REFRESH_LOAD): Promise<void> {
    if (kind !== LoadType.SILEN_LOAD) timeTableLoad.value = 'loading';
    const askedAt = performance.now();
    const answer = await answerOf($api.getTimeTable<TimeTableData>({ onlyShowToday: 0 }));
    if (answer && isList(answer.lmDateLessonList)) {
      timeTableData.value = answer;
      timeTableLoad.value = 'success';
      waitForLessons(startsOf(answer), askedAt);
    } else if (kind !== LoadType.SILEN_LOAD) {
      timeTableData.value = {};
      timeTableLoad.value = 'fail';
    }
  }

  async function pageInit(): Promise<void> {
    const start = ++starts;
    setLoading(true);
    pageLoadStatus.value = 'loading';
    courses.startOver();
    // The first column that has loaded shows the page, and the other one its own spinner.
    const show = (status: LoadStatus): void => {
      if (start !== starts || pageLoadStatus.value !== 'loading') return;
      pageLoadStatus.value = status;
      setLoading(false);
    };
    await Promise.all([
      getTimeTableData(LoadType.INIT_LOAD).then(() => timeTableLoad.value === 'success' && show('success')),
      courses.getFilterConfig().then(() => courses.haveLoaded() && show('success')),
    ]);
    show('fail');
  }

  onPageOffline((online) => {
    isOnline.value = online;
    if (online) return void pageInit();
    pageLoadStatus.value = 'fail';
    setLoading(false);
  });

  async function update(): Promise<void> {
    await Promise.all([getTimeTableData(LoadType.SILEN_LOAD), courses.update()]);
    // If both columns had failed, the school may have answered by now.
    const hasLoaded = timeTableLoad.value === 'success' || courses.haveLoaded();
    if (pageLoadStatus.value === 'fail' && isOnline.value && hasLoaded) pageLoadStatus.value = 'success';
  }
  const waitForLessons = useLessonBell(update);
  onPageActive(update);

  return {
    ...courses,
    pageLoadStatus,
    isOnline,
    timeTableLoad,
    timeTableData,
    cacheBtnVisible,
    getTimeTableData,
    pageInit,
  };
}
