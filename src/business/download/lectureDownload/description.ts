// Reads the descriptions of lessons that room pages send.
import { DownloadErrorEnum } from '@/config/downloadError';
import { sourceNameNoMap } from '@/config/sourceType';
import type { ResourceItem, RoomId, ZipItem } from '../source-manager';
import { digestOf, itemsOf } from '../source-manager/sourceHandle';

/** A lesson in the split format. The page of an AI room sends only this. */
export interface SplitLesson {
  /** The packages that the room always needs. */
  softwarePackageList?: ResourceItem[];
  /** The packages of the interactions, in the order of teaching. */
  resourcePackageList?: ResourceItem[];
  /** How many percent of the resource packages are fetched before the class. */
  downloadVolume?: number;
  /** The present interaction of the class. */
  lastSendTid?: string | number;
  curResourceId?: RoomId;
}

export interface Lesson extends SplitLesson {
  /** Set if the lesson offers the split format. */
  resourceSplitConfig?: boolean | number;
  /** The old format: all packages in one list. */
  sourceList?: ResourceItem[];
}

/** An even older format. It is only used if there is no `sourceList`. */
interface OlderFields {
  uiConfig?: { data?: ResourceItem };
  lbkSignal?: ResourceItem;
  lbkCourseware?: ResourceItem[];
}

export interface LectureConfig {
  resource?: (Lesson & OlderFields & { resourceId?: RoomId })[];
  curResourceId?: RoomId;
}

const droppedFields = ['upgrade', 'h5AppVersion', 'appType', 'pkgName'];

function olderList({ uiConfig, lbkSignal, lbkCourseware }: OlderFields): ResourceItem[] {
  const built = (sourceType: number, { md5 = '', url = '', cdnUrlList = [], resourceSize = 0 }: ResourceItem) => ({
    digest: md5,
    url,
    cdnUrlList,
    sourceType,
    resourceSize,
  });
  return [
    ...(uiConfig?.data ? [built(sourceNameNoMap.UI_CONFIG, uiConfig.data)] : []),
    ...(lbkSignal?.url ? [built(sourceNameNoMap.LBP_SIGNAL, { ...lbkSignal, cdnUrlList: [] })] : []),
    ...itemsOf(lbkCourseware).map((item) =>
      Object.fromEntries(Object.entries(item).filter(([field]) => !droppedFields.includes(field))),
    ),
  ];
}

/** Returns the requested lesson. If the description does not contain it, the lesson has no packages. */
export function formatOriginResource(origin?: LectureConfig): Lesson {
  const { resource, curResourceId } = origin ?? {};
  const entry = (Array.isArray(resource) && resource.find((one) => one?.resourceId === curResourceId)) || {};
  const { softwarePackageList, resourcePackageList, lastSendTid, resourceSplitConfig, downloadVolume } = entry;
  return {
    sourceList: itemsOf(entry.sourceList).length > 0 ? entry.sourceList : olderList(entry),
    softwarePackageList,
    resourcePackageList,
    lastSendTid,
    resourceSplitConfig,
    downloadVolume,
    curResourceId: `${curResourceId ?? ''}`,
  };
}

/** Compares tids as texts, because signals name them as numbers and lists sometimes as texts. */
export const hasTid = (item: Pick<ZipItem, 'tid'>, tid: unknown): boolean =>
  item.tid !== undefined && `${item.tid}` === String(tid);

/**
 * Returns the packages to fetch now, beginning with the present interaction of the class, and those to fetch later.
 * Packages before these are in neither list. They are fetched when a signal needs them.
 */
export function dataSplitByTid<Item extends Pick<ZipItem, 'tid'>>(
  list: readonly Item[],
  tid: string | number = 0,
  downloadVolume?: number,
): { mainList: Item[]; idleList: Item[] } {
  const percent = Math.min(Number(downloadVolume), 100);
  if (!(percent > 0)) return { mainList: [], idleList: [...list] };
  const size = Math.round((list.length * percent) / 100);
  const present = list.findIndex((item) => hasTid(item, tid));
  const end = Math.min(Math.max(present, 0) + size, list.length);
  return { mainList: list.slice(end - size, end), idleList: list.slice(end) };
}

/** Checks that the list is not empty and that every item has a digest and an address. */
export function checkDataOK(list: readonly ZipItem[]): {
  isOk: boolean;
  errorData?: { data?: ZipItem; errorType: DownloadErrorEnum };
} {
  const errorType = DownloadErrorEnum.ProgramError;
  if (list.length === 0) return { isOk: false, errorData: { errorType } };
  const data = list.find((item) => item.isRefused || !item.url.some(Boolean) || !digestOf(item.extData));
  return data ? { isOk: false, errorData: { data, errorType } } : { isOk: true };
}
