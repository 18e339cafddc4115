// On macOS an upgrade names a feed, and the feed names the file.
import { parse } from 'yaml';
import { requestFactory } from '@/common/network/simple/requestFactory';
import { modifyUpdateConfig } from './updateFeed';
import { AppUpdateLog } from '@/logger';

const ADDRESS = /^https:\/\/[\w-]+(\.[\w-]+)*(:\d+)?(\/[\w.?=&-]*)*$/;

function checked(url: string): string {
  if (!ADDRESS.test(url)) throw new Error('当前更新链接不合法');
  return url;
}

/** Sets the feed next to the offered address as the client's update feed. Returns the address of its newest version. */
export async function checkForUpdateMac(offered: string): Promise<string> {
  const feed = checked(offered.slice(0, offered.lastIndexOf('/')));
  await modifyUpdateConfig(feed);
  const latest = await requestFactory.get<Buffer>(`${feed}/latest-mac.yml`, {}, { noDataType: true });
  const { version, path } = parse(String(latest)) as { version: string; path: string };
  AppUpdateLog.info('the feed has version', version);
  return checked(new URL(path, `${feed}/`).href);
}
