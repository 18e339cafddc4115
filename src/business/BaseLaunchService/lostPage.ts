// The home window has no buttons but its page's: without one the pupil could not even leave.
import { APP_CONFIG } from '@/config/businessConfig';
import { host, type HostPage, type HostWindow } from '@/shell';
import { homePageFailed, homePageLoaded, showOfflinePage } from './network';
import { getMainWindow, mainWinLoadUrl, showMainWindow } from './window';

/** The school has answered, with an error in place of its page. */
const BAD_ANSWER = 'net::ERR_HTTP_RESPONSE_CODE_FAILURE';

/** Crashes that lie no further apart are crashes in a row. */
const SOUND_AFTER_MS = 60_000;

let inARow = 0;
let lastAt = -Infinity;

/** It has a way out. */
const showErrorPage = (): void => mainWinLoadUrl(`file://${APP_CONFIG.pageError}`, true);

/** The page that has failed last is the school's, and the school has not answered. */
let isOutOfReach = false;

/** The home page has not loaded, and no class is open. */
export async function replaceFailedPage(): Promise<void> {
  if (isOutOfReach) return showOfflinePage();
  const home = getMainWindow();
  if (!home || host.session.filePath(home.page.url()) !== APP_CONFIG.pageError) return showErrorPage();
  // In a damaged installation that one fails as well, as often as it is loaded.
  showMainWindow();
  await host.dialogs.error('诶呀，程序找不到回家的路了', '退出程序再打开试试吧');
  home.close();
}

/** Once again; then the error page. When that one crashes too, nothing helps. */
export function loadAfterCrash(page: HostPage): void {
  inARow = Date.now() - lastAt < SOUND_AFTER_MS ? inARow + 1 : 1;
  lastAt = Date.now();
  if (inARow === 1) page.reload();
  if (inARow === 2) showErrorPage();
}

/** Nobody sees to a page that fails to load during a class: the pupil finds another one after it. */
export function replaceLostPage(window: HostWindow): void {
  const { page } = window;
  let isLost = false;
  page.on('load-started', () => (isLost = isOutOfReach = false));
  page.on('load-failed', ({ text, url }) => {
    isLost = true;
    if (host.session.isLocal(url)) return;
    isOutOfReach = text !== BAD_ANSWER;
    homePageFailed();
  });
  page.on('load-finished', () => {
    if (!host.session.isLocal(page.url())) homePageLoaded();
  });
  window.on('show', () => {
    if (isLost) void replaceFailedPage();
  });
}
