// Loads the data of the course column: first the available filters, then the courses page by page.
import { difference, partition, takeRightWhile } from 'lodash-es';
import { ref, shallowRef } from 'vue';
import { isList, listOf } from '@/enum/answers';
import { $api } from '../../../shell/api';
import { $toast } from '../../../shell/widgets/toast';
import { answerOf, type LoadStatus, LoadType } from '../../answers';
import { type CourseEntry, type CoursePage, type Filter, hasEnded, optionsOf, type StudyConfig } from './records';

const LIMIT = 20;
const MOST_EMPTY_PAGES = 3;

/**
 * Loads pages until there are `enough` courses, by default to fill the screen, since the server may send short pages.
 * Returns undefined if a request fails.
 */
async function loadCourseListPages(
  fields: Filter,
  isWanted: () => boolean,
  enough = LIMIT,
): Promise<CoursePage | undefined> {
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
  } while (gathered.hasMore && gathered.lmclCourseList.length < enough && isWanted());
  return gathered;
}

const idOf = ({ lmclCourseInfo }: CourseEntry): string => String(lmclCourseInfo?.courseId ?? '');

/** Returns the entries whose courses are not in the list. Entries without an id always count as missing. */
function missingIn(list: readonly CourseEntry[], entries: readonly CourseEntry[]): CourseEntry[] {
  const known = new Set(list.map(idOf));
  return entries.filter((entry) => !idOf(entry) || !known.has(idOf(entry)));
}

/**
 * Adds the listed courses that the pupil does not see yet. New ones come first, but none that has ended comes before one
 * that has not. With `hasMore`, further courses wait for the pupil to scroll. If one on show has left the server's list,
 * the next of these has moved up. It is not new, and comes last.
 */
function withNew(present: CourseEntry[], listed: CourseEntry[], hasMore: boolean): CourseEntry[] {
  const missing = missingIn(present, listed);
  const firstEnded = present.findIndex(hasEnded);
  const current = firstEnded < 0 ? present : present.slice(0, firstEnded);
  const canFollow = (entry: CourseEntry): boolean => hasEnded(entry) || current === present;
  const next = hasMore ? takeRightWhile(listed, (entry) => missing.includes(entry) && canFollow(entry)) : [];
  const [ended, others] = partition(difference(missing, next), hasEnded);
  return [...others, ...current, ...ended, ...present.slice(current.length), ...next];
}

export function useCourseList() {
  const configFilterData = shallowRef<StudyConfig>({});
  const configFilterLoad = ref<LoadStatus>('success');
  const myCourseLoad = ref<LoadStatus>('success');
  const myCourseList = shallowRef<CourseEntry[]>([]);
  const hasMore = ref(true);
  const myCourseFilter: Filter = { lastOffsetFlag: '', limit: LIMIT };
  let notHasFilter = false;
  /** The number of the present list. Answers to requests for earlier lists are ignored. */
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
    const number = latest;
    const page = await loadCourseListPages({ ...myCourseFilter }, () => number === latest);
    if (number !== latest) return true;
    if (page) {
      myCourseLoad.value = 'success';
      // If a new course has moved the others on at the server, its next page begins with courses that are there already.
      myCourseList.value = [...myCourseList.value, ...missingIn(myCourseList.value, listOf(page.lmclCourseList))];
      myCourseFilter.lastOffsetFlag = page.offsetFlag;
      hasMore.value = Boolean(page.hasMore);
    } else if (kind === LoadType.MORE_LOAD) {
      $toast({ msg: '加载异常，上拉重试' });
      return false;
    } else if (kind !== LoadType.SILEN_LOAD) {
      myCourseLoad.value = 'fail';
    }
    return true;
  }

  /** Renews what the cards say, and puts new courses on top. None is moved, so that the pupil keeps their place. */
  async function renewCards(): Promise<void> {
    const number = latest;
    const shown = myCourseList.value.length;
    // What follows the courses on show is not new, but waits for the pupil to scroll. If nothing follows, the server may
    // have put a new course last.
    const enough = hasMore.value ? shown : shown + LIMIT;
    const first = { ...myCourseFilter, lastOffsetFlag: '' };
    const page = await loadCourseListPages(first, () => number === latest, enough);
    if (!page || number !== latest) return;
    const entries = listOf(page.lmclCourseList).slice(0, enough).filter(idOf);
    const fresh = new Map(entries.map((entry) => [idOf(entry), entry]));
    const present = myCourseList.value.map((entry) => {
      const lmclCardInfo = fresh.get(idOf(entry))?.lmclCardInfo;
      return lmclCardInfo ? { ...entry, lmclCardInfo } : entry;
    });
    myCourseList.value = withNew(present, [...fresh.values()], hasMore.value);
  }

  /** Asks for what has changed since the last load. A failure changes nothing. */
  async function update(): Promise<void> {
    if ([configFilterLoad.value, myCourseLoad.value].includes('loading')) return;
    // The school offers no filters to a pupil without courses.
    if (notHasFilter || configFilterLoad.value === 'fail') await getFilterConfig(LoadType.SILEN_LOAD);
    else if (myCourseList.value.length === 0) await getMyCourseList(LoadType.SILEN_LOAD);
    else await renewCards();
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

  async function getFilterConfig(kind: LoadType = LoadType.REFRESH_LOAD): Promise<void> {
    if (kind !== LoadType.SILEN_LOAD) configFilterLoad.value = 'loading';
    const config = await answerOf($api.getStudyConfig<StudyConfig>());
    if (!config?.lmJumpInfo) {
      if (kind === LoadType.SILEN_LOAD) return;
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
    ...{ getFilterConfig, setCourseFilterParams, getMyCourseList, update, loadMoreCourse, startOver, haveLoaded },
  };
}
