import { APP_CONFIG } from '@/config/businessConfig';
import type { HostPage } from '@/shell';
import { mainWinLoadUrl } from './window';

/** Crashes that lie no further apart are crashes in a row. */
const SOUND_AFTER_MS = 60_000;

let inARow = 0;
let lastAt = -Infinity;

/**
 * The home window has no buttons but its page's, and after a class the pupil comes back to it. Its page is loaded again;
 * when that crashes as well, the error page has a way out. A crash of that one too is the browser's, and nothing helps.
 */
export function loadAfterCrash(page: HostPage): void {
  inARow = Date.now() - lastAt < SOUND_AFTER_MS ? inARow + 1 : 1;
  lastAt = Date.now();
  if (inARow === 1) page.reload();
  if (inARow === 2) mainWinLoadUrl(`file://${APP_CONFIG.pageError}`, true);
}
