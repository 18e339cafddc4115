import { existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { unlessKept } from '@/common/system/file/guard';
import { CODE_SRC_PATH } from '@/config/layout';
import { isClaimed } from '@/shell/app/claim';
import { isInUse } from '@/shell/browser/earlier';
import { CACHES, cacheHolders, profileIn } from '@/shell/browser/profile';
import { removalSync, takeNameSync } from '@/shell/system/disk';

/**
 * Deletes the browser's caches, unless the client has started again, here or on another computer. Skips what cannot be
 * deleted.
 */
export function clearCaches(userData: string): void {
  const profile = profileIn(userData);
  const kept = { places: [profile], code: CODE_SRC_PATH };
  const folders = [userData, ...cacheHolders(profile)].flatMap((holder) => CACHES.map((name) => join(holder, name)));
  for (const folder of folders) {
    if (isClaimed(userData) || isInUse(profile)) return;
    try {
      // Renamed before it is deleted, so that a browser that starts meanwhile never finds half of a cache.
      const aside = unlessKept(`${folder}.old`, kept);
      rmSync(aside, removalSync);
      if (!existsSync(folder)) continue;
      takeNameSync(unlessKept(folder, kept), aside);
      rmSync(aside, removalSync);
    } catch (error) {
      console.error(folder, error);
    }
  }
}
