// Loads the data of the course detail page, and loads it again when it may have changed.
import { inject, type InjectionKey, provide, ref, shallowReactive, shallowRef, watch } from 'vue';
import { type LocationQuery, useRouter } from 'vue-router';
import { listOf } from '@/enum/answers';
import { $api } from '../../shell/api';
import { onBus } from '../../shell/eventBus';
import { $vd } from '../../shell/monitoring/tracking';
import { onPageActive, onPageOffline } from '../../shell/pageHooks';
import { answerOf } from '../answers';
import { isDeviceTested } from '../device/deviceTested';
import { usePageMask } from '../pageMask';
import { useLessonBell } from '../lessons/lessonBell';
import {
  type Action,
  type CourseDetailData,
  courseDetailOf,
  type CoursePreview,
  type LessonCard,
  startsOf,
} from './records';

const DATA = 'courseDetailData' as unknown as InjectionKey<CourseDetailData>;

/** For all components inside the course detail page, including its dialog pages. */
export const useCourseDetailData = (): CourseDetailData => inject(DATA)!;

export interface ActiveCard {
  title: string;
  subTitle: string;
  lmExpandList: Action[];
}

const activeCardOf = ({ title, subTitle, lmExpandList }: LessonCard = {}): ActiveCard => ({
  title: title ?? '',
  subTitle: subTitle ?? '',
  lmExpandList: listOf(lmExpandList),
});

/** Asks the school for a course. */
export const askForCourse = (courseId: string): Promise<CoursePreview> =>
  $api.getcoursedetail({ courseId, deviceChecked: Number(isDeviceTested()) });

export const courseIdIn = ({ courseId }: LocationQuery): string => String(courseId ?? '');

export function useCourseDetail() {
  const { currentRoute } = useRouter();
  const courseDetailData = shallowReactive(courseDetailOf({}));
  provide(DATA, courseDetailData);
  const activeCardData = shallowRef(activeCardOf());
  const isLoadSuccess = ref(true);
  const setLoading = usePageMask();
  /** The course to which the data belongs. Undefined before the first answer. */
  const shownCourse = ref<string>();
  /** This page's query. While this page is hidden, the current route belongs to another page. */
  let { query } = currentRoute.value;

  /** Returns false if the answer lacks the lessons that the page already shows. */
  function take(answer: CoursePreview, courseId: string, force: boolean): boolean {
    // The selection is a position, which is only valid if the number of sections stays the same.
    const sections = force || courseId !== shownCourse.value ? 0 : courseDetailData.sectionList.length;
    if (sections > 0 && !answer.lmSectionList) return false;
    if (sections === 0 || sections === listOf(answer.lmSectionList).length) {
      if (courseId !== shownCourse.value) activeCardData.value = activeCardOf();
      Object.assign(courseDetailData, courseDetailOf(answer));
      shownCourse.value = courseId;
      isLoadSuccess.value = true;
    }
    return true;
  }

  async function initData(force = false, isSilent = false): Promise<void> {
    const courseId = courseIdIn(query);
    const askedAt = performance.now();
    const answer = await answerOf(askForCourse(courseId));
    if (courseId !== courseIdIn(query)) return;
    if (answer && take(answer, courseId, force)) {
      waitForLessons(startsOf(courseDetailOf(answer).sectionList), askedAt);
    } else if (isSilent) {
      return;
    } else {
      isLoadSuccess.value = false;
    }
    setLoading(false);
  }
  const waitForLessons = useLessonBell(() => initData(false, true));

  async function refreshData(force = false): Promise<void> {
    await initData(force);
    if (force) $vd.track('GUG_004', { PageSource1: (query.routeName ?? 'StudyCenter') === 'StudyCenter' ? '2' : '1' });
  }

  function setActiveCardData(card?: LessonCard): void {
    if (card) activeCardData.value = activeCardOf(card);
  }

  onPageOffline((isOnline) => {
    if (!isOnline) {
      isLoadSuccess.value = false;
      setLoading(false);
    } else if (!isLoadSuccess.value) {
      void initData(true);
    }
  });
  onPageActive(() => initData());
  onBus('checkDeviceFinish', () => refreshData());
  watch(currentRoute, (route) => {
    if (route.name !== 'CourseDetail') return;
    query = route.query;
    void initData();
  });
  setLoading(true);
  void refreshData(true);

  return { activeCardData, isLoadSuccess, shownCourse, refreshData, setActiveCardData };
}
