// Loads the two columns of the study centre, and derives the state of the whole page.
import { computed, ref, shallowRef } from 'vue';
import { $api } from '../../shell/api';
import { onPageActive, onPageOffline } from '../../shell/pageHooks';
import { answerOf, type LoadStatus, LoadType } from '../answers';
import { usePageMask } from '../pageMask';
import { useCourseList } from './courses/useCourseList';
import type { TimeTableData } from '../lessons/lessonCard';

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
    if (kind === LoadType.REFRESH_LOAD) timeTableLoad.value = 'loading';
    const answer = await answerOf($api.getTimeTable<TimeTableData>({ onlyShowToday: 0 }));
    if (Array.isArray(answer?.lmDateLessonList)) {
      timeTableData.value = answer;
      timeTableLoad.value = 'success';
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
    await Promise.all([getTimeTableData(LoadType.INIT_LOAD), courses.getFilterConfig(LoadType.INIT_LOAD)]);
    if (start !== starts) return;
    const haveCoursesFailed = [courses.configFilterLoad.value, courses.myCourseLoad.value].includes('fail');
    pageLoadStatus.value = timeTableLoad.value === 'fail' && haveCoursesFailed ? 'fail' : 'success';
    setLoading(false);
  }

  onPageOffline((online) => {
    isOnline.value = online;
    if (online) return void pageInit();
    pageLoadStatus.value = 'fail';
    setLoading(false);
  });
  onPageActive(() => void getTimeTableData(LoadType.SILEN_LOAD));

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
