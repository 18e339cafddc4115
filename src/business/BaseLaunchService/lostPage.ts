// Replaces a home page that has failed or crashed. The window's buttons are part of the page, so without a page the
// pupil could not even leave.
import { APP_CONFIG } from '@/config/businessConfig';
import { host, type HostWindow } from '@/shell';
import { homePageFailed, homePageLoaded, showOfflinePage } from './network';
import { findSchool } from './schoolInReach';
import { getMainWindow, mainWinLoadUrl, showMainWindow } from './window';

/** This failure means that the school has answered, but with an error instead of its page. */
const BAD_ANSWER = 'net::ERR_HTTP_RESPONSE_CODE_FAILURE';

/** If a page runs for this time, its next crash counts as the first one again. */
const SOUND_AFTER_MS = 60_000;

/** The crashes in a row. Where memory is short, the system ends a hidden page again and again, but not one in sight. */
const crashes = {
  inSight: { count: 0, lastAt: -Infinity },
  hidden: { count: 0, lastAt: -Infinity },
};
/** True if the page waits until it is shown. */
let isGivenUp = false;

/** The error page has a button to leave the client. */
const showErrorPage = (): void => mainWinLoadUrl(`file://${APP_CONFIG.pageError}`, true);

const showsErrorPage = ({ page }: HostWindow): boolean => host.session.filePath(page.url()) === APP_CONFIG.pageError;

/**
 * Whether a page is a refusal that looked like an application when it came: some firewalls answer with a page that has a
 * script, but nothing to press.
 */
const IS_REFUSAL = `performance.getEntriesByType('navigation')[0].responseStatus >= 400 &&
  !document.querySelector('button, input, a[href]:not([target=_blank i])')`;

/** Whether the window shows a page with which the pupil cannot do anything. */
export const isStuck = async (window: HostWindow): Promise<boolean> =>
  showsErrorPage(window) || (await window.page.run(IS_REFUSAL).catch(() => false)) === true;

/** True if the school's page has failed to load because the school has not answered. */
let isOutOfReach = false;
/** True if it has not been loaded because the browser has refused the certificate. */
let isDistrusted = false;

/** Called when the home page has failed to load and no class is open. */
export async function replaceFailedPage(): Promise<void> {
  if (isOutOfReach) return showOfflinePage(isDistrusted ? ((await findSchool()).distrust ?? 'authority') : undefined);
  const home = getMainWindow();
  if (!home || !showsErrorPage(home)) return showErrorPage();
  // In a damaged installation the error page itself fails every time.
  showMainWindow();
  await host.dialogs.error('诶呀，程序找不到回家的路了', '退出程序再打开试试吧');
  home.close();
}

/**
 * Loads a crashed page again. After a second crash it shows the error page, and after a third it gives up. A hidden page
 * is given up after the second one, until it is shown.
 */
export function loadAfterCrash(window: HostWindow): void {
  const row = window.isVisible() ? crashes.inSight : crashes.hidden;
  row.count = performance.now() - row.lastAt < SOUND_AFTER_MS ? row.count + 1 : 1;
  row.lastAt = performance.now();
  if (row.count === 1) window.page.reload();
  else if (row === crashes.hidden) isGivenUp = true;
  else if (row.count === 2) showErrorPage();
}

/** Replaces a home page that has crashed or failed to load as soon as the window is shown, for example after a class. */
export function replaceLostPage(window: HostWindow): void {
  const { page } = window;
  let isLost = false;
  page.on('load-started', () => (isLost = isOutOfReach = isGivenUp = false));
  page.on('load-failed', ({ text, url }) => {
    isLost = true;
    if (host.session.isLocal(url)) return;
    isOutOfReach = text !== BAD_ANSWER;
    isDistrusted = text.includes('ERR_CERT_');
    homePageFailed();
  });
  page.on('load-finished', () => {
    if (!host.session.isLocal(page.url())) homePageLoaded();
  });
  window.on('show', () => {
    if (isGivenUp) page.reload();
    else if (isLost) void replaceFailedPage();
  });
}
