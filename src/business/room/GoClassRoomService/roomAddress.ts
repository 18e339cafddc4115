// Turns the address that a page asks for into the page that a room window loads. Pages on disk get the page API, so
// only those of the client are allowed.
import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { isWebAddress } from '@/common/application/windows/open';
import { STATIC_PATH } from '@/config/paths';
import { runtimeConfig } from '@/config/runtimeConfig';
import { _isTips_ } from '@/config/testEnvironment';
import { isInside } from '@/shell/system/isInside';

export interface BuiltInPage {
  path: string;
  search: string;
}

/** A page of the web, or a built-in page. */
export type RoomPage = { url: string } | BuiltInPage;

/** By this text in their address, odd spelling included, the players know that they run without network. */
const OFFLINE_MARK = '&offinep=/elearning/course/local_videoplayer';

function builtIn(path: string, search: string): BuiltInPage | undefined {
  const whole = resolve(path);
  return whole !== resolve(STATIC_PATH) && isInside(STATIC_PATH, whole) ? { path: whole, search } : undefined;
}

function pathOf(page: string): string {
  if (!page.startsWith('file:')) return page;
  try {
    return fileURLToPath(page);
  } catch {
    return '';
  }
}

/** Returns the page of a first-generation room, or nothing if the address is neither a web page nor a built-in one. */
export function pageOfRoomV1(address: string, isOffline: boolean): RoomPage | undefined {
  const marked = _isTips_(address) + (isOffline ? OFFLINE_MARK : '');
  const [, page = '', search = ''] = /^([^?&]*)(.*)$/s.exec(marked) ?? [];
  // Pages put their own origin in front of the player's name. `builtInPlayer` recognises the same names.
  const player = isOffline ? /elearning\/course\/local_(.*)$/.exec(page)?.[1] : undefined;
  if (player !== undefined) {
    const name = player.replace(/^videoplayer(_tss)?$/, '$&.html');
    return builtIn(join(STATIC_PATH, runtimeConfig.offlineSanliveRoom, name), search);
  }
  return isWebAddress(page) ? { url: marked } : builtIn(pathOf(page), search);
}

/**
 * Returns the page that plays a downloaded lesson. `url` is "file:///" and a path below the built-in pages. Our pages
 * only ask for the mixed-room player, but any built-in page is allowed.
 */
export function pageOfOfflineRoom({ url, uid, id }: Record<string, unknown>): BuiltInPage | undefined {
  const way = typeof url === 'string' ? /\/\/\/(.*)$/s.exec(url)?.[1] : undefined;
  if (way === undefined) return undefined;
  return builtIn(join(STATIC_PATH, way), `?${new URLSearchParams({ uid: String(uid), id: String(id) })}`);
}
