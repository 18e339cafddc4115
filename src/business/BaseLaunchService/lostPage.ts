// The home window has no buttons but its page's: without one the pupil could not even leave.
import { APP_CONFIG } from '@/config/businessConfig';
import type { HostPage, HostWindow } from '@/shell';
import { mainWinLoadUrl } from './window';

/** Crashes that lie no further apart are crashes in a row. */
const SOUND_AFTER_MS = 60_000;

let inARow = 0;
let lastAt = -Infinity;

/** It has a way out. */
const showErrorPage = (): void => mainWinLoadUrl(`file://${APP_CONFIG.pageError}`, true);

/** Once again; then the error page. When that one crashes too, nothing helps. */
export function loadAfterCrash(page: HostPage): void {
  inARow = Date.now() - lastAt < SOUND_AFTER_MS ? inARow + 1 : 1;
  lastAt = Date.now();
  if (inARow === 1) page.reload();
  if (inARow === 2) showErrorPage();
}

/** Nobody sees to a page that fails to load during a class: the pupil finds the error page after it. */
export function replaceLostPage(window: HostWindow): void {
  let isLost = false;
  window.page.on('load-failed', () => (isLost = true));
  window.page.on('load-started', () => (isLost = false));
  window.on('show', () => {
    if (isLost) showErrorPage();
  });
}
