import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isPageOfSchool } from '@/config/schoolHosts';
import { runtimeConfig } from '@/config/runtimeConfig';
import { STATIC_PATH } from '@/config/paths';
import { host, type PageRequest, type PageResponse } from '@/shell';

/** `pageOfRoomV1` recognises the same names when a room opens without a network. */
const PLAYER = /^\/elearning\/course\/local_(videoplayer(?:_tss)?)$/;

/**
 * The home page opens kept lessons under an address of its own when nothing leads to the school. The player comes from
 * disk then, and has the page's storage: the lesson, and how far it has been watched.
 */
export async function builtInPlayer({ url, type }: PageRequest): Promise<PageResponse | undefined> {
  if (type !== 'mainFrame' || !isPageOfSchool(url)) return undefined;
  const [, player] = PLAYER.exec(new URL(url).pathname) ?? [];
  if (!player) return undefined;
  const path = join(STATIC_PATH, runtimeConfig.offlineSanliveRoom, `${player}.html`);
  const page = await readFile(path, 'utf8');
  return {
    status: 200,
    headers: { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store' },
    // The player's other files are in the same folder.
    body: page.replace('<head>', `<head><base href="${host.session.fileUrl(path)}" />`),
  };
}
