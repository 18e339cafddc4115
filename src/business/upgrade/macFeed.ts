// On macOS an upgrade names a feed, and the feed names the file.
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { parse, stringify } from 'yaml';
import { requestFactory } from '@/common/network/simple/requestFactory';
import { APP_EXE_ROOT_PATH } from '@/config/paths';
import { AppUpdateLog } from '@/logger';
import { isObject } from '@/utils/kinds';
import { writeWhole } from '@/utils/writeWhole';
import { isNewer } from './installer';

const UPDATE_CONFIG = join(APP_EXE_ROOT_PATH, 'resources', 'app-update.yml');
const ADDRESS = /^https:\/\/[\w-]+(\.[\w-]+)*(:\d+)?(\/[\w.?=&-]*)*$/;

export function checkedAddress(url: string): string {
  if (!ADDRESS.test(url)) throw new Error('当前更新链接不合法');
  return url;
}

/** Sets another feed for the self-update of macOS. If this fails, the error is printed and the file stays as it was. */
export async function modifyUpdateConfig(url: string, file = UPDATE_CONFIG): Promise<void> {
  try {
    const config: unknown = parse(await readFile(file, 'utf8'));
    if (!isObject(config)) throw new Error(`no settings in ${file}`);
    await writeWhole(file, stringify({ ...config, url }));
  } catch (error) {
    console.error(error);
  }
}

/** Returns the feed that is set. @offered */
export async function presentFeed(): Promise<string> {
  const { url } = parse(await readFile(UPDATE_CONFIG, 'utf8')) as { url: string };
  return checkedAddress(url);
}

/** Returns the address of the newest client in the feed, or nothing if it is not newer than this one. */
export async function newestIn(feed: string): Promise<string | undefined> {
  const latest = await requestFactory.get<Buffer>(`${feed}/latest-mac.yml`, {}, { noDataType: true });
  const { version, path } = parse(String(latest)) as { version: string | number; path: string };
  AppUpdateLog.info('the feed has version', version);
  return isNewer(version) ? checkedAddress(new URL(path, `${feed}/`).href) : undefined;
}

/** Sets the feed next to the offered address as the client's update feed. Returns the address of its newest client. */
export async function newestBeside(offered: string): Promise<string> {
  const feed = checkedAddress(offered.slice(0, offered.lastIndexOf('/')));
  await modifyUpdateConfig(feed);
  const newest = await newestIn(feed);
  if (!newest) throw new Error('the feed has no newer client');
  return newest;
}
