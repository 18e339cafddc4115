// Fetches the UI configuration and the room theme of a lesson. The lesson also works without them.
import { existsSync } from 'node:fs';
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { md5Of } from '@/common/system/archive';
import { decompress } from '@/common/system/file';
import { inTurn } from '@/utils/inTurn';
import { APP_USER_LOCAL_DOWNLOAD_PATH, APP_USER_LOCAL_LECTURE_PATH } from '@/config/paths';
import { sourceNameNoMap, sourceTypeConfig } from '@/config/sourceType';
import { OfflineLog } from '@/logger';
import { removal } from '@/shell/system/disk';
import { isPlainName } from '@/utils/preload';
import { Downloader } from '../common-down';
import { urlsOf } from '../source-manager/sourceHandle';
import { markUsed } from '../sourceChecker';
import type { SidePackage } from './types';

const kinds = {
  UI_CONFIG: { patienceMs: 20_000, proof: 'pc.json', failure: 'unzipUIConfig failed' },
  THEME_ROOM: { patienceMs: 15_000, proof: '', failure: 'unzipThemeConfig failed' },
} as const;
type Kind = keyof typeof kinds;

const hasDigest = async (path: string, digest: string): Promise<boolean> =>
  existsSync(path) && (await md5Of(path)) === digest.toLowerCase();

/** The folders that this run has unpacked. After a power cut, those of earlier clients may be full of empty files. */
const fresh = new Set<string>();

/** Returns the unpacked folder. The room shows the theme, so a package with a wrong digest is not unpacked. */
async function bring(kind: Kind, item: SidePackage): Promise<string> {
  const { digest, sourceType } = item;
  const [address] = urlsOf(item);
  if (!isPlainName(digest)) throw new Error(`no digest: ${String(digest)}`);
  const { proof, patienceMs, failure } = kinds[kind];
  const number = sourceNameNoMap[kind];
  const typeName = (sourceTypeConfig as Record<number, string | undefined>)[Number(sourceType)] ?? kind;
  const folder = join(APP_USER_LOCAL_LECTURE_PATH, typeName, `${number}_${digest}`);
  const [downloads, fileName] = [join(APP_USER_LOCAL_DOWNLOAD_PATH, String(number)), `${digest}.zip`];
  const archive = join(downloads, fileName);
  await inTurn(archive, async () => {
    if (fresh.has(folder) && existsSync(join(folder, proof))) return;
    if (!(await hasDigest(archive, digest))) {
      await new Downloader(typeof address === 'string' ? address : '', downloads, {
        fileName,
        timeout: patienceMs,
      }).start();
      if (!(await hasDigest(archive, digest))) {
        await rm(archive, removal);
        throw new Error(`another digest than ${digest}`);
      }
    }
    await markUsed(archive);
    await decompress(archive, folder).catch((cause: Error) => {
      throw new Error(`${failure}: ${cause.message}`, { cause });
    });
    fresh.add(folder);
  });
  return folder;
}

/** Resolves to an empty text if the package fails or is late. The next lesson can use a late package. */
function folderInTime(kind: Kind, item: SidePackage): Promise<string> {
  return new Promise((answer) => {
    const timer = setTimeout(() => answer(''), kinds[kind].patienceMs);
    void bring(kind, item)
      .catch((error: Error) => {
        OfflineLog.error('download uiconfig failed ', kind, error.message);
        return '';
      })
      .then(answer)
      .finally(() => clearTimeout(timer));
  });
}

/** Returns the content of the package's pc.json, or an empty record. */
export async function justDownloadUIConfig(item: SidePackage): Promise<unknown> {
  const folder = await folderInTime('UI_CONFIG', item);
  if (!folder) return {};
  try {
    return (JSON.parse(await readFile(join(folder, kinds.UI_CONFIG.proof), 'utf8')) as unknown) ?? {};
  } catch (error) {
    OfflineLog.error('read pc.json failed', error);
    return {};
  }
}

export const justDownloadUITheme = async (item: SidePackage): Promise<{ path: string }> => ({
  path: await folderInTime('THEME_ROOM', item),
});
