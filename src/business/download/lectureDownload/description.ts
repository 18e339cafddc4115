// The descriptions of lessons that room pages send.
import { DownloadErrorEnum } from '@/config/downloadError';
import { sourceNameNoMap } from '@/config/sourceType';
import type { ResourceItem, RoomId, ZipItem } from '../source-manager';
import { digestOf, itemsOf } from '../source-manager/sourceHandle';

/** A lesson in the split format; an AI room sends just this. */
export interface SplitLesson {
  /** What the room needs in any case. */
  softwarePackageList?: ResourceItem[];
  /** What interactions need, in the order of teaching. */
  resourcePackageList?: ResourceItem[];
  /** Percent of the resource packages that are fetched before the class. */
  downloadVolume?: number;
  /** The interaction at which the class stands. */
  lastSendTid?: string | number;
  curResourceId?: RoomId;
}

export interface Lesson extends SplitLesson {
  /** Set when the lesson offers the split format. */
  resourceSplitConfig?: boolean | number;
  /** All packages in one list: the old format. */
  sourceList?: ResourceItem[];
}

/** An older description still, which counts where there is no `sourceList`. */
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

/** The lesson that is asked for. One that the description does not hold has no packages. */
export function formatOriginResource(origin?: LectureConfig): Lesson {
  const { resource, curResourceId } = origin ?? {};
  const entry = (Array.isArray(resource) && resource.find((one) => one?.resourceId === curResourceId)) || {};
  const { softwarePackageList, resourcePackageList, lastSendTid, resourceSplitConfig, downloadVolume } = entry;
  return {
    sourceList: entry.sourceList?.length ? entry.sourceList : olderList(entry),
    softwarePackageList,
    resourcePackageList,
    lastSendTid,
    resourceSplitConfig,
    downloadVolume,
    curResourceId: `${curResourceId ?? ''}`,
  };
}

/** Signals name a tid as a number, lists sometimes as text. */
export const hasTid = (item: Pick<ZipItem, 'tid'>, tid: unknown): boolean =>
  item.tid !== undefined && `${item.tid}` === String(tid);

/**
 * The window of packages that begins where the class stands, and those after it. Those before it are in neither list:
 * they are fetched when a signal asks for them.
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

/** Whether there is something to download, and every item says what and from where. */
export function checkDataOK(list: readonly ZipItem[]): {
  isOk: boolean;
  errorData?: { data?: ZipItem; errorType: DownloadErrorEnum };
} {
  const errorType = DownloadErrorEnum.ProgramError;
  if (list.length === 0) return { isOk: false, errorData: { errorType } };
  const data = list.find((item) => item.isRefused || !item.url.some(Boolean) || !digestOf(item.extData));
  return data ? { isOk: false, errorData: { data, errorType } } : { isOk: true };
}
