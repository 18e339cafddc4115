// Loads the data of the course column: first the available filters, then the courses page by page.
import { ref, shallowRef } from 'vue';
import { isList, listOf } from '@/enum/answers';
import { $api } from '../../../shell/api';
import { $toast } from '../../../shell/widgets/toast';
import { answerOf, type LoadStatus, LoadType } from '../../answers';
import { type CourseEntry, type CoursePage, type Filter, optionsOf, type StudyConfig } from './records';

const LIMIT = 20;
const MOST_EMPTY_PAGES = 3;

/** Loads pages until the screen is full, since the server may send short ones. Returns undefined if a request fails. */
async function loadCourseListPages(fields: Filter, isWanted: () => boolean): Promise<CoursePage | undefined> {
  let gathered: Required<CoursePage> | undefined;
  let emptyPages = 0;
  do {
    const lastOffsetFlag = gathered?.offsetFlag ?? fields.lastOffsetFlag;
    const page = await answerOf($api.getMyCourseList<CoursePage>({ ...fields, lastOffsetFlag }));
    if (!page) return undefined;
    if (!isList(page.lmclCourseList)) break;
    const [entries, offsetFlag] = [listOf(page.lmclCourseList), page.offsetFlag ?? ''];
    emptyPages = entries.length > 0 ? 0 : emptyPages + 1;
    // If the server promises more but does not advance, the list counts as complete.
    const getsOn = offsetFlag !== '' && offsetFlag !== lastOffsetFlag && emptyPages < MOST_EMPTY_PAGES;
    const lmclCourseList = [...(gathered?.lmclCourseList ?? []), ...entries];
    gathered = { lmclCourseList, offsetFlag, hasMore: Boolean(page.hasMore) && getsOn };
  } while (gathered.hasMore && gathered.lmclCourseList.length < LIMIT && isWanted());
  return gathered;
}

export function useCourseList() {
  const configFilterData = shallowRef<StudyConfig>({});
  const configFilterLoad = ref<LoadStatus>('success');
  const myCourseLoad = ref<LoadStatus>('success');
  const myCourseList = shallowRef<CourseEntry[]>([]);
  const hasMore = ref(true);
  const myCourseFilter: Filter = { lastOffsetFlag: '', limit: LIMIT };
  let notHasFilter = false;
  /** The number of the latest load. Answers to earlier loads are ignored. */
  let latest = 0;

  /** Returns to the first page. Answers to requests that are still running are ignored. */
  function startOver(): void {
    latest++;
    myCourseFilter.lastOffsetFlag = '';
    myCourseList.value = [];
  }

  /** Returns false if a further page could not be loaded. */
  async function getMyCourseList(kind: LoadType): Promise<boolean> {
    if (kind !== LoadType.MORE_LOAD) startOver();
    if (notHasFilter) {
      myCourseLoad.value = 'success';
      return true;
    }
    if (kind === LoadType.REFRESH_LOAD) myCourseLoad.value = 'loading';
    const number = ++latest;
    const page = await loadCourseListPages({ ...myCourseFilter }, () => number === latest);
    if (number !== latest) return true;
    if (page) {
      myCourseLoad.value = 'success';
      myCourseList.value = [...myCourseList.value, ...listOf(page.lmclCourseList)];
      myCourseFilter.lastOffsetFlag = page.offsetFlag;
      hasMore.value = Boolean(page.hasMore);
    } else if (kind === LoadType.MORE_LOAD) {
      $toast({ msg: '加载异常，上拉重试' });
      return false;
    } else {
      myCourseLoad.value = 'fail';
    }
    return true;
  }

  /** Renews what the cards say. None is added or moved, so that the pupil keeps their place in the list. */
  async function updateCards(): Promise<void> {
    if (myCourseList.value.length === 0) return;
    const page = await answerOf($api.getMyCourseList<CoursePage>({ ...myCourseFilter, lastOffsetFlag: '' }));
    const fresh = new Map(listOf(page?.lmclCourseList).map((entry) => [entry.lmclCourseInfo?.courseId, entry]));
    fresh.delete(undefined);
    myCourseList.value = myCourseList.value.map((entry) => {
      const lmclCardInfo = fresh.get(entry.lmclCourseInfo?.courseId)?.lmclCardInfo;
      return lmclCardInfo ? { ...entry, lmclCardInfo } : entry;
    });
  }

  function applyDefaults({ lmSelectList, lmTabInfo }: StudyConfig): void {
    const [selectors, tabs] = [listOf(lmSelectList), optionsOf(lmTabInfo?.tabList)];
    notHasFilter = selectors.length === 0 && tabs.length === 0;
    for (const { selectName, optionList } of selectors)
      myCourseFilter[selectName] = optionsOf(optionList)[0]?.values || '-1';
    if (lmTabInfo?.tabType) myCourseFilter[lmTabInfo.tabType] = tabs.find(({ isDefault }) => isDefault)?.values;
  }

  async function setCourseFilterParams(filter: Filter): Promise<void> {
    if (Object.entries(filter).every(([field, value]) => myCourseFilter[field] === value)) return;
    Object.assign(myCourseFilter, filter);
    await getMyCourseList(LoadType.REFRESH_LOAD);
  }

  async function getFilterConfig(): Promise<void> {
    configFilterLoad.value = 'loading';
    const config = await answerOf($api.getStudyConfig<StudyConfig>());
    if (!config?.lmJumpInfo) {
      configFilterData.value = {};
      configFilterLoad.value = 'fail';
      return;
    }
    configFilterData.value = config;
    applyDefaults(config);
    await getMyCourseList(LoadType.INIT_LOAD);
    configFilterLoad.value = 'success';
  }

  const haveLoaded = (): boolean => ![configFilterLoad.value, myCourseLoad.value].includes('fail');
  const loadMoreCourse = (done: (isTaken: boolean) => void) => getMyCourseList(LoadType.MORE_LOAD).then(done);

  return {
    ...{ configFilterData, configFilterLoad, myCourseLoad, myCourseList, hasMore },
    ...{ getFilterConfig, setCourseFilterParams, getMyCourseList, updateCards, loadMoreCourse, startOver, haveLoaded },
  };
}
