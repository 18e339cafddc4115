// Fetches skins that pages will need later. Pages do not wait for them. They look into the record of skins.
import { groupBy, mapValues } from 'lodash-es';
import { sourceNameNoMap } from '@/config/sourceType';
import { ThemeDownloadLog as log } from '@/logger';
import { BatchTaskRunner } from './batchTask';
import { checkDataOK } from './lectureDownload';
import { type RoomId, sourceManager, type ZipDoneRecord, type ZipItem } from './source-manager';
import { withoutRepeats } from './source-manager/sourceHandle';
import { foldersOf, recordSkins } from './themeLookup';

const { THEME_ROOM, THEME_BEFORE } = sourceNameNoMap;

interface Patience {
  /** How many milliseconds a request may be silent. */
  timeout: number;
  /** How many milliseconds the whole run may take. */
  stopAfter?: number;
}

/** Resolves when the run is over. If a skin fails, the run ends and none of its skins is recorded. */
async function fetchSkins(
  list: ZipItem[],
  { timeout, stopAfter }: Patience,
  onEnd: (records: ZipDoneRecord[]) => void,
): Promise<void> {
  const { isOk, errorData } = checkDataOK(list);
  if (!isOk) return log.error('皮肤下载数据异常, 停止下载', errorData);
  const config = { timeout, whenErrorStop: true, parallel: 2 };
  const batch = new BatchTaskRunner({ list, config }, { onEnd, onError: (error) => log.error('皮肤下载失败', error) });
  const timer = stopAfter && setTimeout(() => batch.stop(), stopAfter);
  await batch.start();
  clearTimeout(timer);
}

/** Fetches the skins of one course or lesson. */
export function downloadTheme(resourceList: unknown, id: RoomId = ''): Promise<void> {
  const all = sourceManager.layOut(resourceList, id);
  const list = withoutRepeats(all);
  log.info('皮肤下载 v1', id, all.length, list.length);
  return fetchSkins(list, { timeout: 300_000 }, (records) => {
    const paths = sourceManager.cacheSourceTypePath(records, id);
    const skins = { [THEME_BEFORE]: paths[THEME_BEFORE]?.path ?? '', [THEME_ROOM]: paths[THEME_ROOM]?.path ?? '' };
    recordSkins({ [id]: skins });
    log.info('皮肤下载完成 v1', id, skins);
  });
}

/** Fetches the skins of several rooms. The skins of an entry belong to its first room. */
export function downloadThemeV2(resourceList: unknown[]): Promise<void> {
  const entries = resourceList as { sourceList?: unknown; liveRoomIdList?: RoomId[] }[];
  const list = entries.flatMap((entry) => sourceManager.layOut(entry.sourceList, entry.liveRoomIdList?.[0]));
  log.info('皮肤下载 v2', list.length);
  return fetchSkins(list, { timeout: 15_000, stopAfter: 60_000 }, (records) => {
    const rooms = groupBy(records, 'tag_id');
    for (const [id, ofRoom] of Object.entries(rooms)) sourceManager.cacheSourceTypePath(ofRoom, id);
    recordSkins(mapValues(rooms, foldersOf));
  });
}
